using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;

namespace Kestry.AgeGates
{
    /// <summary>
    /// What is known about the gate that is on its way: who leads there, which app lies behind it, what was asked and answered. All sides add what they
    /// know, and it stays known until somebody says otherwise.
    /// </summary>
    public static class AgeGateTelemetry
    {
        public static class Keys
        {
            public const string EntryPoint = "entry_point", EntryPointDetails = "entry_point_details", AppName = "app_name", HubType = "hub_type";
            public const string CreativeName = "creative_name", ParentPositionNumber = "parent_position_number", AppCurrentlyInstalled = "app_currently_installed";
            public const string Duration = "duration", CloseReason = "close_reason", Attempts = "attempts", AttemptResult = "attempt_result", GateType = "gate_type";
            public const string Attempt1CorrectAnswer = "attempt1_correct_answer", Attempt1Images = "attempt1_images";
            public const string Attempt2CorrectAnswer = "attempt2_correct_answer", Attempt2Images = "attempt2_images";
            public const string AttemptImages = "attempt_images", AttemptCorrectAnswer = "attempt_correct_answer";
        }

        public static class Values
        {
            public const string NotCrossPromo = "NotCrossPromo", NotApplicable = "N/A", Unknown = "Unknown", Zero = "0";
            /// <summary>Not the names of apps that could be installed.</summary>
            public const string Settings = "Settings", Store = "Store";
        }

        private static readonly Dictionary<string, string> s_properties = [];
        private static string s_listOfInstalledApps = "";

        static AgeGateTelemetry() => Statics.Resetting += static () =>
        {
            s_properties.Clear();
            s_listOfInstalledApps = "";
            OnAttemptGateEvent = null;
        };

        /// <summary>How many answers were judged.</summary>
        public static event Action<string>? OnAttemptGateEvent;

        public static void AddProperty(string key, string value) => s_properties[key] = value;
        public static void ClearAgeGateTelemetry() => s_properties.Clear();
        /// <summary>Names, parted by commas.</summary>
        public static void SetListOfInstalledApps(string listOfInstalledApps) => s_listOfInstalledApps = listOfInstalledApps ?? "";

        public static string IsAppInstalled(string? app) => !string.IsNullOrEmpty(app) && s_listOfInstalledApps.Split(',').Contains(app) ? "true" : "false";

        public static void OpenExitGate()
        {
            NoteInstalled();
            Send("OpenExitGate", Keys.EntryPoint, Keys.EntryPointDetails, Keys.AppName, Keys.HubType, Keys.CreativeName, Keys.AppCurrentlyInstalled);
        }

        public static void CloseExitGate()
        {
            s_properties.TryAdd(Keys.ParentPositionNumber, Values.Zero);
            s_properties.TryAdd(Keys.Attempts, Values.Zero);
            NoteInstalled();
            Send("CloseExitGate",
                Keys.EntryPoint, Keys.EntryPointDetails, Keys.AppName, Keys.HubType, Keys.CreativeName, Keys.Attempts, Keys.Attempt1CorrectAnswer, Keys.Attempt1Images,
                Keys.Attempt2CorrectAnswer, Keys.Attempt2Images, Keys.ParentPositionNumber, Keys.AppCurrentlyInstalled, Keys.Duration, Keys.CloseReason);
        }

        /// <param name="eventParameters">Of no use: everything is known already.</param>
        public static void AttemptAgeGate(Dictionary<string, string>? eventParameters)
        {
            s_properties.TryAdd(Keys.Attempts, Values.Zero);
            s_properties.TryAdd(Keys.EntryPointDetails, Values.NotApplicable);
            foreach (var key in (string[])[Keys.AttemptImages, Keys.AttemptCorrectAnswer, Keys.HubType, Keys.CreativeName, Keys.AppName]) s_properties.TryAdd(key, Values.NotCrossPromo);
            if (s_properties[Keys.AppName] is Values.Settings or Values.Store) s_properties[Keys.AppCurrentlyInstalled] = Values.NotApplicable;
            else NoteInstalled();
            Send("AttemptGate",
                Keys.EntryPoint, Keys.EntryPointDetails, Keys.GateType, Keys.AppName, Keys.Attempts, Keys.AttemptImages, Keys.AttemptCorrectAnswer, Keys.HubType, Keys.CreativeName,
                Keys.AppCurrentlyInstalled, Keys.Duration, Keys.AttemptResult);
            Guard.Raise(OnAttemptGateEvent, s_properties[Keys.Attempts]);
        }

        private static void NoteInstalled() => s_properties[Keys.AppCurrentlyInstalled] = IsAppInstalled(s_properties.GetValueOrDefault(Keys.AppName));

        private static void Send(string eventName, params ReadOnlySpan<string> keys)
        {
            var parameters = new Dictionary<string, string>();
            foreach (var key in keys) parameters[key] = s_properties.GetValueOrDefault(key, Values.Unknown);
            KestryTelemetry.LogEvent(eventName, parameters, ignoreWhitelist: false);
        }
    }
}

namespace Kestry.AgeGates.Telemetry
{
    /// <summary>For those who show gates of their own and want to report how they ended.</summary>
    public static class TelemetryEvents
    {
        private const string MixedGateTelemetrySentKey = "MixedGateTelemetrySent";

        public static void LogResult(string contextName, string? location, AgeGateChallengeType challengeType, AgeGateChallengeResult result, int failedAttempts, string? telemetryLocation)
        {
            var text = result switch
            {
                AgeGateChallengeResult.Success => "Success",
                AgeGateChallengeResult.Failed => "Failed",
                AgeGateChallengeResult.Cancelled => "Closed",
                _ => null
            };
            if (text is not null) LogResultEvent(contextName, location, challengeType, text, failedAttempts, telemetryLocation);
            if (challengeType != AgeGateChallengeType.Age || SaveManager.Instance.ContainsKey(MixedGateTelemetrySentKey)) return;
            SaveManager.Instance.Save(MixedGateTelemetrySentKey, true);
            LogMixedGateEvents();
        }

        public static void LogResultEvent(string contextName, string? location, AgeGateChallengeType challengeType, string? result, int failedAttempts, string? telemetryLocation)
        {
            var happened = new TelemetryEvent(contextName.Contains("AgeGate", StringComparison.Ordinal) ? "AgeGate" : contextName);
            if (!string.IsNullOrEmpty(location)) happened.AddParameter("Location", location);
            if (!string.IsNullOrEmpty(result)) happened.AddParameter("Age Gate Result", result);
            happened.AddParameter("Failed Attempts", failedAttempts.ToString(CultureInfo.InvariantCulture));
            happened.AddParameter("Challenge Type", challengeType.ToString());
            var place = string.IsNullOrEmpty(telemetryLocation) ? "" : telemetryLocation + ".";
            Log($"{place}AgeGate.{challengeType}.{result}", happened, new(happened.GetParameters()));
        }

        /// <summary>Once for each installation.</summary>
        public static void LogMixedGateEvents()
        {
            bool isUnderage = AgeGate.UserInfo.IsUnderage;
            var happened = new TelemetryEvent("MixedGate");
            happened.AddParameter("IsUnderage", isUnderage.ToString());
            Log($"MixedGate.{(isUnderage ? "UnderAge" : "OverAge")}", happened, null);
        }

        /// <summary>By a name that tells all, and once more by its own.</summary>
        private static void Log(string fullName, TelemetryEvent happened, Dictionary<string, string>? parameters)
        {
            KestryTelemetry.LogEvent(fullName, parameters, ignoreWhitelist: true);
            KestryTelemetry.LogEvent(happened, ignoreWhitelist: true);
        }
    }
}
