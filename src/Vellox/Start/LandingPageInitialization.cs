using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Initialization;

/// <summary>Plays background music in a view that is not a stage, such as the landing page.</summary>
public sealed class LandingPageInitialization : Component
{
    [Authored] private string _locationID = ELocationID.LandingPage.Value;

    protected override void OnWake()
    {
        if (CoreServices.Get<IAudioService>() is not { } audio) return;
        audio.LoadLocationAudioData(_locationID);
        audio.OnStageLoaded();
    }
}
