using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.Vellox.Activities;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.Posters;

/// <summary>Configuration and save data of the posters in a stage.</summary>
/// <remarks>In the names of members, a coloured poster is called painted or graffitied.</remarks>
public interface IPosterService : IActivityService
{
    int ShimmerPerPoster { get; }
    /// <summary>Hours from the first coloured poster until all posters are reset to pencil drawings.</summary>
    float ShimmerRefreshTime { get; }
    /// <summary>Plays the voiceover that tells how many posters are coloured.</summary>
    /// <remarks>There are voiceovers for the first five.</remarks>
    void PlayGraffitiVoiceOver(int postersGraffitied);
    void SavePostersGraffitied(int postersGraffitied);
    int LoadPostersGraffitied();
    /// <param name="dateTime">
    /// Time in UTC. On the first visit after this time, all posters are reset to pencil drawings.
    /// </param>
    void SaveRefreshTime(DateTime dateTime);
    DateTime LoadRefreshTime();
    /// <param name="pictures">Names of the pictures that the player has coloured in.</param>
    void SavePaintedPosters(IReadOnlyCollection<string> pictures);
    IEnumerable<string> LoadPaintedPosters();
}

public sealed class PosterConfiguration : ActivityConfiguration
{
    public override string Key => "Poster";

    public int ShimmerPerPoster { get; private set; }
    public float ShimmerRefreshTime { get; private set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ShimmerPerPoster = document.Read(nameof(ShimmerPerPoster), 5);
        ShimmerRefreshTime = document.Read(nameof(ShimmerRefreshTime), 12f);
    }
}

public sealed class PosterAssetData : SettingsAsset
{
    [Authored] private AssetReference[] _posterVoiceovers = [];

    public IReadOnlyCollection<AssetReference> PosterVoiceovers => _posterVoiceovers;
}

public sealed class PosterService : IPosterService
{
    private const string PostersGraffitiedKey = "PosterActivityPostersGraffitied", RefreshTimeKey = "PosterActivityRefreshTime";
    private const string PaintedPicturesKey = "PosterActivityPaintedPictures", LaterPaintedPicturesKey = "PosterActivityLaterPaintedPictures";
    private const string AssetData = "Posters/Lines";
    private const int VoiceoverCount = 5, SecondsPerHour = 3600;

    /// <summary>
    /// The save data has one bit for each of these pictures, in this order, which tells whether the player has coloured
    /// it in. Newer pictures are saved by name.
    /// </summary>
    private static readonly string[] s_firstPictures = ["Boat", "Whale", "Balloon", "Cake"];

    private readonly PosterConfiguration _configuration;
    private readonly Handle<PosterAssetData> _assetData;
    private readonly List<Handle<VoiceoverResource>> _voiceovers = [];

    public PosterService(PosterConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _configuration = configuration;
        _assetData = Content.Load<PosterAssetData>(AssetData).WhenLoaded(LoadVoiceovers);
    }

    private void LoadVoiceovers(PosterAssetData data)
    {
        foreach (var reference in data.PosterVoiceovers) _voiceovers.Add(Content.Load<VoiceoverResource>(reference));
    }

    public static PosterService CreateService()
    {
        var configuration = DynamicConfiguration.Create<PosterConfiguration>();
        configuration.Load();
        return new(configuration);
    }

    public int ShimmerPerPoster => _configuration.ShimmerPerPoster;
    public float ShimmerRefreshTime => _configuration.ShimmerRefreshTime;

    public void PlayGraffitiVoiceOver(int postersGraffitied)
    {
        if (postersGraffitied is < 1 or > VoiceoverCount) return;
        var name = $"VO_POSTER_GRAFFITIED_{postersGraffitied:00}";
        if (_voiceovers.Find(handle => handle.Result?.ResourceName == name)?.Result is { } voiceover)
            VoiceoverManager.Instance.Play(voiceover);
        else
            Log.Warning($"The Poster Activity service data does not have a voiceover resource with the name of {name}.");
    }

    public void SavePostersGraffitied(int postersGraffitied)
    {
        if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(PostersGraffitiedKey, postersGraffitied);
    }

    public int LoadPostersGraffitied() =>
        SaveManager.IsInstanceNull ? 0 : SaveManager.Instance.Load(PostersGraffitiedKey, 0);

    public void SavePaintedPosters(IReadOnlyCollection<string> pictures)
    {
        if (SaveManager.IsInstanceNull) return;
        int flags = s_firstPictures.Select((picture, bit) => pictures.Contains(picture) ? 1 << bit : 0).Sum();
        SaveManager.Instance.Save(PaintedPicturesKey, flags);
        SaveManager.Instance.Save(LaterPaintedPicturesKey, string.Join('/', pictures.Except(s_firstPictures)));
    }

    /// <summary>Returns the names of the pictures that the player has coloured since the last reset.</summary>
    public IEnumerable<string> LoadPaintedPosters()
    {
        if (SaveManager.IsInstanceNull) return [];
        // Older save data only contains the number of coloured pictures. In that case, that number of pictures is taken
        // from the start of the list.
        int first = SaveManager.Instance.Load(PaintedPicturesKey, (1 << LoadPostersGraffitied()) - 1);
        var laterNames = SaveManager.Instance.Load(LaterPaintedPicturesKey, "")!;
        var later = laterNames.Split('/', StringSplitOptions.RemoveEmptyEntries);
        return [.. s_firstPictures.Where((_, bit) => (first >> bit & 1) == 1), .. later];
    }

    public void SaveRefreshTime(DateTime dateTime) => PersistedCooldown.Save(RefreshTimeKey, dateTime);
    public DateTime LoadRefreshTime() =>
        PersistedCooldown.Load(RefreshTimeKey, maxSeconds: ShimmerRefreshTime * SecondsPerHour);

    public void Dispose()
    {
        foreach (var handle in _voiceovers) handle.Release();
        _assetData.Release();
        Objects.Destroy(_configuration);
    }
}
