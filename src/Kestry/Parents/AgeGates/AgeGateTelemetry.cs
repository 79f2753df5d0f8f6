using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;

namespace Kestry.AgeGates
{
    /// <summary>
    /// Collects the properties of the current age gate, such as the questions and the answers, and logs them in
    /// telemetry events.
    /// </summary>
    /// <remarks>
    /// Any part of the game can add properties with <see cref="AddProperty"/>. They are kept until they are overwritten
    /// or cleared.
    /// </remarks>
    public static class AgeGateTelemetry
    {
        /// <summary>
        /// Names of the properties. <c>HubType</c> is the view that has promoted another app, and <c>CreativeName</c>
        /// the image of that app.
        /// </summary>
        /// <remarks>
        /// <c>ParentPositionNumber</c> is the app's position in this view. For an interstitial, it is how many were
        /// shown in this session.
        /// </remarks>
        public static class Keys
        {
            public const string EntryPoint = "entry_point", EntryPointDetails = "entry_point_details";
            public const string AppName = "app_name", AppCurrentlyInstalled = "app_currently_installed";
            public const string HubType = "hub_type", CreativeName = "creative_name";
            public const string ParentPositionNumber = "parent_position_number";
            public const string Duration = "duration", CloseReason = "close_reason";
            public const string Attempts = "attempts", AttemptResult = "attempt_result", GateType = "gate_type";
            public const string Attempt1CorrectAnswer = "attempt1_correct_answer", Attempt1Images = "attempt1_images";
            public const string Attempt2CorrectAnswer = "attempt2_correct_answer", Attempt2Images = "attempt2_images";
            public const string AttemptImages = "attempt_images", AttemptCorrectAnswer = "attempt_correct_answer";
        }

        public static class Values
        {
            public const string NotCrossPromo = "NotCrossPromo", NotApplicable = "N/A", Unknown = "Unknown", Zero = "0";
            /// <summary>
            /// Values of <see cref="Keys.AppName"/> for age gates that protect a part of this app, and don't lead to
            /// another app.
            /// </summary>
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

        /// <summary>Raised after each answer, with the number of answers so far.</summary>
        public static event Action<string>? OnAttemptGateEvent;

        public static void AddProperty(string key, string value) => s_properties[key] = value;
        public static void ClearAgeGateTelemetry() => s_properties.Clear();
        /// <param name="listOfInstalledApps">Names, separated by commas.</param>
        public static void SetListOfInstalledApps(string listOfInstalledApps) =>
            s_listOfInstalledApps = listOfInstalledApps ?? "";

        public static string IsAppInstalled(string? app)
        {
            bool isInstalled = !string.IsNullOrEmpty(app) && s_listOfInstalledApps.Split(',').Contains(app);
            return isInstalled ? "true" : "false";
        }

        /// <summary>Reports an age gate that leads out of this app.</summary>
        public static void OpenExitGate()
        {
            UpdateAppInstalled();
            Send("OpenExitGate",
                Keys.EntryPoint, Keys.EntryPointDetails,
                Keys.AppName, Keys.HubType, Keys.CreativeName, Keys.AppCurrentlyInstalled);
        }

        public static void CloseExitGate()
        {
            s_properties.TryAdd(Keys.ParentPositionNumber, Values.Zero);
            s_properties.TryAdd(Keys.Attempts, Values.Zero);
            UpdateAppInstalled();
            Send("CloseExitGate",
                Keys.EntryPoint, Keys.EntryPointDetails,
                Keys.AppName, Keys.HubType, Keys.CreativeName,
                Keys.Attempts, Keys.Attempt1CorrectAnswer, Keys.Attempt1Images,
                Keys.Attempt2CorrectAnswer, Keys.Attempt2Images,
                Keys.ParentPositionNumber, Keys.AppCurrentlyInstalled, Keys.Duration, Keys.CloseReason);
        }

        /// <param name="eventParameters">
        /// Ignored: the event contains the properties that were set with AddProperty.
        /// </param>
        public static void AttemptAgeGate(Dictionary<string, string>? eventParameters)
        {
            s_properties.TryAdd(Keys.Attempts, Values.Zero);
            s_properties.TryAdd(Keys.EntryPointDetails, Values.NotApplicable);
            string[] promotionKeys =
                [Keys.AttemptImages, Keys.AttemptCorrectAnswer, Keys.HubType, Keys.CreativeName, Keys.AppName];
            foreach (var key in promotionKeys) s_properties.TryAdd(key, Values.NotCrossPromo);
            if (s_properties[Keys.AppName] is Values.Settings or Values.Store)
                s_properties[Keys.AppCurrentlyInstalled] = Values.NotApplicable;
            else
                UpdateAppInstalled();
            Send("AttemptGate",
                Keys.EntryPoint, Keys.EntryPointDetails, Keys.GateType, Keys.AppName,
                Keys.Attempts, Keys.AttemptImages, Keys.AttemptCorrectAnswer,
                Keys.HubType, Keys.CreativeName, Keys.AppCurrentlyInstalled, Keys.Duration, Keys.AttemptResult);
            Guard.Raise(OnAttemptGateEvent, s_properties[Keys.Attempts]);
        }

        private static void UpdateAppInstalled() =>
            s_properties[Keys.AppCurrentlyInstalled] = IsAppInstalled(s_properties.GetValueOrDefault(Keys.AppName));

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
    /// <summary>Reports the results of age gates that an app has implemented itself.</summary>
    /// <remarks>Not used by this app.</remarks>
    public static class TelemetryEvents
    {
        private const string MixedGateTelemetrySentKey = "MixedGateTelemetrySent";

        /// <param name="telemetryLocation">
        /// The beginning of the event's full name, such as "Map" in "Map.AgeGate.Age.Closed".
        /// </param>
        public static void LogResult(
            string contextName,
            string? location,
            AgeGateChallengeType challengeType,
            AgeGateChallengeResult result,
            int failedAttempts,
            string? telemetryLocation)
        {
            var resultName = result switch
            {
                AgeGateChallengeResult.Success => "Success",
                AgeGateChallengeResult.Failed => "Failed",
                AgeGateChallengeResult.Cancelled => "Closed",
                _ => null
            };
            if (resultName is not null)
                LogResultEvent(contextName, location, challengeType, resultName, failedAttempts, telemetryLocation);
            if (challengeType != AgeGateChallengeType.Age) return;
            if (SaveManager.Instance.ContainsKey(MixedGateTelemetrySentKey)) return;
            SaveManager.Instance.Save(MixedGateTelemetrySentKey, true);
            LogMixedGateEvents();
        }

        public static void LogResultEvent(
            string contextName,
            string? location,
            AgeGateChallengeType challengeType,
            string? result,
            int failedAttempts,
            string? telemetryLocation)
        {
            bool isAgeGate = contextName.Contains("AgeGate", StringComparison.Ordinal);
            var telemetryEvent = new TelemetryEvent(isAgeGate ? "AgeGate" : contextName);
            if (!string.IsNullOrEmpty(location)) telemetryEvent.AddParameter("Location", location);
            if (!string.IsNullOrEmpty(result)) telemetryEvent.AddParameter("Age Gate Result", result);
            telemetryEvent.AddParameter("Failed Attempts", failedAttempts.ToString(CultureInfo.InvariantCulture));
            telemetryEvent.AddParameter("Challenge Type", challengeType.ToString());
            var prefix = string.IsNullOrEmpty(telemetryLocation) ? "" : telemetryLocation + ".";
            Log($"{prefix}AgeGate.{challengeType}.{result}", telemetryEvent, new(telemetryEvent.GetParameters()));
        }

        /// <summary>Reports whether the player is underage.</summary>
        /// <remarks><see cref="LogResult"/> calls this only once per installation.</remarks>
        public static void LogMixedGateEvents()
        {
            bool isUnderage = AgeGate.UserInfo.IsUnderage;
            var telemetryEvent = new TelemetryEvent("MixedGate");
            telemetryEvent.AddParameter("IsUnderage", isUnderage.ToString());
            Log($"MixedGate.{(isUnderage ? "UnderAge" : "OverAge")}", telemetryEvent, null);
        }

        /// <summary>
        /// Logs an event under two names: its own name, and a full name that includes the result, such as
        /// "MixedGate.UnderAge".
        /// </summary>
        private static void Log(string fullName, TelemetryEvent telemetryEvent, Dictionary<string, string>? parameters)
        {
            KestryTelemetry.LogEvent(fullName, parameters, ignoreWhitelist: true);
            KestryTelemetry.LogEvent(telemetryEvent, ignoreWhitelist: true);
        }
    }
}
