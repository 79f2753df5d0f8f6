using System.Globalization;
using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Saving;

namespace Kestry.Advertisements;

public static class AdConfig
{
    /// <summary>
    /// An interstitial appears by itself between two parts of the game, a hub button ad when the player taps the hub
    /// button.
    /// </summary>
    /// <remarks>
    /// In names such as <c>ShowInterstitial</c> and <c>SecondsBetweenInterstitials</c>, "interstitial" means an ad of
    /// any type.
    /// </remarks>
    public enum AdType { None = 0, Interstitial = 1, Video = 2, Banner = 3, Reward = 4, HubButton = 5 }
    public enum eCurrencyType { None = 0, Coins = 1, Time = 2 }

    public static class Keys
    {
        public const string Enabled = nameof(AdEntry.Enabled);
        public const string Id = nameof(AdEntry.Id);
        public const string Orientation = nameof(AdEntry.Orientation);
        public const string CloseButtonTimer = nameof(AdEntry.CloseButtonTimer);
        public const string Type = nameof(AdEntry.Type);
        public const string LocationPrefix = nameof(AdEntry.LocationPrefix);
        public const string Location = nameof(AdEntry.Location);
        public const string Priority = nameof(AdEntry.Priority);
        public const string SecondsBetweenInterstitials = nameof(AdEntry.SecondsBetweenInterstitials);
        public const string IsWhiteListed = nameof(AdEntry.IsWhiteListed);
        public const string PaidFrequency = nameof(AdEntry.PaidFrequency);
        public const string UnpaidFrequency = nameof(AdEntry.UnpaidFrequency);
        public const string ShowCloseButton = nameof(AdEntry.ShowCloseButton);
        public const string CloseAutomatically = nameof(AdEntry.CloseAutomatically);
        public const string UseBumperPage = nameof(AdEntry.UseBumperPage);
        public const string ConfigLocation = nameof(AdEntry.ConfigLocation);
        public const string CanSmallClick = nameof(AdEntry.CanSmallClick);
        public const string RequiredKeys = nameof(AdEntry.RequiredKeys);
        public const string EntryPoint = nameof(AdEntry.EntryPoint);
        public const string CurrencyValue = nameof(AdEntry.CurrencyValue);
        public const string CurrencyType = nameof(AdEntry.CurrencyType);
        public const string MaxAdsPerDay = nameof(AdEntry.MaxAdsPerDay);
        public const string ShowRewardGate = nameof(AdEntry.ShowRewardGate);
    }

    /// <summary>
    /// An ad that a service can show at a location, with its frequency and conditions. The property names are the keys
    /// in remote configuration.
    /// </summary>
    /// <remarks>
    /// Not used by this app: Orientation, UseAgeGate, ShowRewardGate, CloseAutomatically, UseBumperPage,
    /// ConfigLocation, CanSmallClick, UnpaidFrequency.
    /// </remarks>
    public readonly record struct AdEntry()
    {
        private static readonly Hashtable s_none = [];

        public static AdEntry Empty { get; } = new();

        /// <summary>If the request has a prefix, the ad is only shown if its own prefix is the same or empty.</summary>
        public string? LocationPrefix { get; init; } = "";
        /// <summary>The occasion on which the ad is shown, such as "MainMenu".</summary>
        /// <remarks>Not a location that the player can travel to.</remarks>
        public string? Location { get; init; } = "Default";
        public string? Id { get; init; } = "";
        /// <summary>The name of an <see cref="AdConfig.AdType"/>.</summary>
        public string? Type { get; init; } = "Video";
        public int Orientation { get; init; }
        /// <summary>Seconds until the close button appears.</summary>
        public int CloseButtonTimer { get; init; } = 5;
        /// <summary>Ads with a smaller number are tried first.</summary>
        public int Priority { get; init; }
        public bool UseAgeGate { get; init; }
        public bool ShowRewardGate { get; init; } = true;
        /// <summary>Whether an age gate appears before the store page of a promoted app opens.</summary>
        public bool ShowExitGate { get; init; } = true;
        public bool ShowCloseButton { get; init; } = true;
        public bool CloseAutomatically { get; init; } = true;
        public bool UseBumperPage { get; init; }
        public int ConfigLocation { get; init; } = 1;
        public bool CanSmallClick { get; init; } = true;
        /// <summary>
        /// True if the ad is also shown where an <see cref="AdvertisementAdConfig.ConditionalRule"/> excludes all other
        /// ads.
        /// </summary>
        public bool IsWhiteListed { get; init; }
        /// <summary>
        /// Shows the ad on every n-th visit to its location, where n is this number. 0 means never. Applies to all
        /// players, not only to paying ones.
        /// </summary>
        public int PaidFrequency { get; init; }
        public int UnpaidFrequency { get; init; }
        /// <summary>Minimum time between two ads at this location.</summary>
        public int SecondsBetweenInterstitials { get; init; }
        public bool Enabled { get; init; }
        /// <summary>How the ad was opened, for telemetry: "Interstitial" or "HubButton".</summary>
        public string EntryPoint { get; init; } = "Default";
        /// <summary>The ad is only shown if the player's save data contains these keys with these values.</summary>
        public Hashtable? RequiredKeys { get; init; } = s_none;
        /// <summary>Amount of the reward for watching the ad, in units of <see cref="CurrencyType"/>.</summary>
        public int CurrencyValue { get; init; }
        public string? CurrencyType { get; init; } = "None";
        /// <summary>Only limits reward ads, and counts those at all locations. 0 means no limit.</summary>
        public int MaxAdsPerDay { get; init; }

        /// <summary>If a value has the wrong type, logs a warning and keeps the default.</summary>
        public static AdEntry FromHashtable(Hashtable? table)
        {
            if (table is null) return Empty;
            return new()
            {
                Enabled = Read(table, Keys.Enabled, false),
                Id = ReadString(table, Keys.Id, ""),
                Orientation = Read(table, Keys.Orientation, 0),
                CloseButtonTimer = Read(table, Keys.CloseButtonTimer, 5),
                Type = ReadString(table, Keys.Type, "Video"),
                LocationPrefix = ReadString(table, Keys.LocationPrefix, ""),
                Location = ReadString(table, Keys.Location, "Default"),
                Priority = table[Keys.Priority] is "" ? 0 : Read(table, Keys.Priority, 0),
                SecondsBetweenInterstitials = Read(table, Keys.SecondsBetweenInterstitials, 0),
                IsWhiteListed = Read(table, Keys.IsWhiteListed, false),
                PaidFrequency = Read(table, Keys.PaidFrequency, 0),
                UnpaidFrequency = Read(table, Keys.UnpaidFrequency, 0),
                ShowCloseButton = Read(table, Keys.ShowCloseButton, true),
                CloseAutomatically = Read(table, Keys.CloseAutomatically, true),
                UseBumperPage = Read(table, Keys.UseBumperPage, false),
                ConfigLocation = Read(table, Keys.ConfigLocation, 1),
                CanSmallClick = Read(table, Keys.CanSmallClick, true),
                RequiredKeys = table.ContainsKey(Keys.RequiredKeys) ? table[Keys.RequiredKeys] as Hashtable : s_none,
                CurrencyValue = Read(table, Keys.CurrencyValue, 0),
                CurrencyType = ReadString(table, Keys.CurrencyType, "None"),
                MaxAdsPerDay = Read(table, Keys.MaxAdsPerDay, 0),
                ShowRewardGate = Read(table, Keys.ShowRewardGate, true)
            };
        }

        private static string? ReadString(Hashtable table, string key, string defaultValue) =>
            table.ContainsKey(key) ? table[key] as string : defaultValue;

        private static T Read<T>(Hashtable table, string key, T defaultValue) where T : struct
        {
            if (!table.ContainsKey(key)) return defaultValue;
            if (IDictionaryExtensions.TryConvert(table[key], out T value)) return value;
            string mismatch = JsonFileExtensions.DescribeMismatch(table[key], defaultValue);
            Log.WarnOnce($"Ad configuration: \"{key}\" {mismatch}");
            return defaultValue;
        }

        public List<KeyValuePair<string, object?>> ToList() =>
        [
            new(Keys.Enabled, Enabled),
            new(Keys.LocationPrefix, LocationPrefix),
            new(Keys.Location, Location),
            new(Keys.Id, Id),
            new(Keys.Orientation, Orientation),
            new(Keys.CloseButtonTimer, CloseButtonTimer),
            new(Keys.Type, Type),
            new(Keys.IsWhiteListed, IsWhiteListed),
            new(Keys.UnpaidFrequency, UnpaidFrequency),
            new(Keys.PaidFrequency, PaidFrequency),
            new(Keys.SecondsBetweenInterstitials, SecondsBetweenInterstitials),
            new(Keys.ShowCloseButton, ShowCloseButton),
            new(Keys.CloseAutomatically, CloseAutomatically),
            new(Keys.UseBumperPage, UseBumperPage),
            new(Keys.ConfigLocation, ConfigLocation),
            new(Keys.CanSmallClick, CanSmallClick),
            new(Keys.Priority, Priority),
            new(Keys.RequiredKeys, RequiredKeys),
            new(Keys.EntryPoint, EntryPoint),
            new(Keys.CurrencyValue, CurrencyValue),
            new(Keys.CurrencyType, CurrencyType),
            new(Keys.MaxAdsPerDay, MaxAdsPerDay),
            new(Keys.ShowRewardGate, ShowRewardGate)
        ];

        public Hashtable ToHashtable() => Table(ToList());

        /// <summary>
        /// Returns a list that contains a single table with the ad's ID, location and frequencies, and whether the ad
        /// is enabled.
        /// </summary>
        public ArrayList JsonData() => [Table(ToList().Where(static pair => IsInJsonData(pair.Key)))];

        private static bool IsInJsonData(string key) =>
            key is Keys.Enabled or Keys.Id or Keys.Location or Keys.PaidFrequency or Keys.UnpaidFrequency;

        private static Hashtable Table(IEnumerable<KeyValuePair<string, object?>> pairs)
        {
            var table = new Hashtable();
            foreach (var (key, value) in pairs) table[key] = value;
            return table;
        }

        public bool CheckRequiredKeys()
        {
            if (RequiredKeys is null) return true;
            var pairs = RequiredKeys.Cast<DictionaryEntry>();
            return pairs.All(static pair => pair.Key is string name && IsSaved(name, pair.Value));
        }

        private static bool IsSaved(string name, object? expected)
        {
            var saved = SaveManager.Instance;
            if (!saved.ContainsKey(name)) return false;
            if (expected is string { Length: > 0 } text && saved.Load(name, "") == text) return true;
            if (expected is bool flag) return saved.Load(name, !flag) == flag;
            var culture = CultureInfo.InvariantCulture;
            var number = Convert.ToString(expected, culture);
            bool isInteger = int.TryParse(number, NumberStyles.Any, culture, out int integer);
            if (isInteger && saved.Load(name, int.MinValue) == integer) return true;
            bool isReal = float.TryParse(number, NumberStyles.Any, culture, out float real);
            return isReal && saved.Load(name, float.MinValue) == real;
        }
    }
}

public static class AdExtensions
{
    public static AdConfig.AdType AdType(this AdConfig.AdEntry entry) =>
        Enum.TryParse<AdConfig.AdType>(entry.Type, out var type) ? type : AdConfig.AdType.None;

    public static double TruncateDouble(double value) => Math.Truncate(value);

    public static T ConvertTo<T>(object value)
    {
        try
        {
            return (T)(value is Enum ? Enum.Parse(value.GetType(), value.ToString()!, ignoreCase: true) : value);
        }
        catch (Exception e) when (e is InvalidCastException or ArgumentException or NullReferenceException)
        {
            throw new InvalidCastException("Convert exception", e);
        }
    }
}
