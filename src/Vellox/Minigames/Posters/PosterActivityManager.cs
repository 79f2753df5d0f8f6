using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Layouts;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using static Kestry.Vellox.Telemetry.EventTelemetry;

namespace Kestry.Vellox.Minigames.Posters;

/// <summary>
/// Counts the coloured posters and grants shimmer for each of them once. After some hours, all posters are reset to
/// pencil drawings.
/// </summary>
/// <remarks>In the names of members, a coloured poster is called painted or graffitied.</remarks>
public sealed class PosterActivityManager : IActivityPassive
{
    /// <summary>
    /// The shimmers from a poster hover in front of it for this many seconds before they are collected automatically.
    /// </summary>
    private const float TokenReceiveTime = 1;

    private readonly IPosterService? _posterService = CoreServices.Get<IPosterService>();
    private readonly IActivitiesService? _activitiesService = CoreServices.Get<IActivitiesService>();

    private readonly HashSet<string> _paintedPictures = [];

    /// <summary>Registers the activity, and spawns the posters of the stage.</summary>
    public PosterActivityManager()
    {
        if (_activitiesService is { } activities)
        {
            // The app does not use this ID. MinigamesFeature adds the posters again under the name of this class.
            // The tutorial and the developer tools find them by that name.
            activities.AddActivity("PosterActivity", this);
            activities.MissionStarted += DisableActivity;
            activities.MissionEnded += EnableActivity;
        }
        LoadProgress();
        var spawners = new List<SceneObject>();
        PosterTags.PosterLayoutSpawner.GetElements(spawners, static spawner => spawner.ActiveInHierarchy);
        foreach (var spawner in spawners)
        {
            spawner.Get<PosterSpawner>()?.ActivityManager = this;
            spawner.Get<LayoutSpawnInitializer>()?.Initialize();
        }
    }

    public event Action? ActivityDisabled;
    public event Action? ActivityEnabled;
    /// <summary>Raised whenever another poster has been coloured.</summary>
    public event Action? ActivityCompleted;
    public event Action<bool>? VisibilitySet;

    /// <summary>Number of posters that the player has coloured since all posters were last reset.</summary>
    public int PostersGraffitied { get; private set; }
    /// <summary>Number of posters in the stage.</summary>
    /// <remarks>There may be more pictures than posters, since each visit shows a different selection.</remarks>
    public int TotalPosters { get; set; }
    /// <summary>Always false, because colouring posters has no beginning and no end.</summary>
    public bool IsActive { get; set; }
    public bool IsEnabled { get; private set; } = true;
    public bool IsVisible { get; private set; } = true;

    private void LoadProgress()
    {
        if (_posterService is not { } service) return;
        if (service.LoadRefreshTime() <= Clock.UtcNow)
        {
            service.SavePostersGraffitied(0);
            service.SavePaintedPosters([]);
        }
        PostersGraffitied = service.LoadPostersGraffitied();
        _paintedPictures.UnionWith(service.LoadPaintedPosters());
    }

    public bool IsPainted(string picture) => _paintedPictures.Contains(picture);

    // ---- Colouring ----

    /// <summary>Grants shimmer for a poster and saves that it is coloured.</summary>
    /// <remarks>Must only be called once for each poster.</remarks>
    public void OnPosterTapped(PosterInteractable poster)
    {
        if (_posterService is not { } service) return;
        GrantShimmer(poster, service);
        // The first coloured poster starts the waiting time. All posters are reset on the first visit after that time.
        if (PostersGraffitied++ == 0) service.SaveRefreshTime(Clock.UtcNow.AddHours(service.ShimmerRefreshTime));
        service.PlayGraffitiVoiceOver(PostersGraffitied);
        service.SavePostersGraffitied(PostersGraffitied);
        _paintedPictures.Add(poster.ImageName);
        service.SavePaintedPosters(_paintedPictures);
        // Telemetry counts each coloured poster as a completed activity.
        InteractionReport.Close(
            EventPropertyValue.poster_finder,
            EventPropertyValue.simple_player_interaction,
            0,
            EventPropertyValue.success,
            service.ShimmerPerPoster);
        Guard.Raise(ActivityCompleted);
    }

    private static void GrantShimmer(PosterInteractable poster, IPosterService service)
    {
        if (CoreServices.Get<ITokensService>() is not { } tokens) return;
        int shimmers = service.ShimmerPerPoster;
        if (CoreServices.Get<TelemetryService>() is { } telemetry)
        {
            telemetry.IncrementIntValue(TelemetryService.TOTAL_TOKENS_SIMPLE_PLAYER_INTERACTIONS, shimmers);
            telemetry.IncrementIntValue(TelemetryService.SESSION_NB_TOKENS_ACTIVITY, shimmers);
            telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_SIMPLE_PLAYER_INTERACTIONS);
        }
        PendingShimmer.Add(shimmers);
        var (transform, area) = (poster.Transform, poster.ShimmerSpawnPointRect);
        for (int i = 0; i < shimmers; i++)
        {
            float x = area.X * (Dice.Value - 0.5f);
            float y = area.Y * (Dice.Value - 0.5f);
            var onPoster = transform.Position + transform.Right * x + transform.Up * y;
            tokens.GetTokenAsync(
                "Shimmer",
                onPoster + transform.Forward * poster.ShimmerSpawnOffset,
                Quaternion.Identity,
                transform,
                OnShimmerReceived,
                skipPlaceOnNavMesh: true);
        }
    }

    private static void OnShimmerReceived(IToken token)
    {
        PendingShimmer.RemoveWhenCollected(token);
        if (token.SceneObject?.Get<TokenAutoCollector>() is not { } collector) return;
        collector.Delay = TokenReceiveTime;
        collector.Enabled = true;
        collector.StartTimer();
    }

    // ---- Availability: posters are disabled while a mission runs ----

    public void DisableActivity()
    {
        IsEnabled = false;
        Guard.Raise(ActivityDisabled);
    }

    public void EnableActivity()
    {
        IsEnabled = true;
        Guard.Raise(ActivityEnabled);
    }

    public void SetActivityVisibility(bool shown)
    {
        if (shown) EnableActivity();
        else DisableActivity();
        IsVisible = shown;
        Guard.Raise(VisibilitySet, shown);
    }

    public void PauseActivity() { }
    public void ResumeActivity() { }

    public void CleanupActivity()
    {
        if (_activitiesService is not { } activities) return;
        activities.MissionStarted -= DisableActivity;
        activities.MissionEnded -= EnableActivity;
        ActivityDisabled = ActivityEnabled = ActivityCompleted = null;
        VisibilitySet = null;
    }
}
