using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Initialization;

/// <summary>Plays the music of a location in a view that is not a stage.</summary>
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
