using Kestry.Analytics;

namespace Kestry.Vellox.Telemetry;

/// <summary>
/// Sends the events of the game to analytics. Each argument is sent under the name of its C# parameter.
/// </summary>
/// <remarks>
/// Times are in seconds. <c>exit_point</c> is the reason why an activity ended, or the location to which the player
/// went from a room.
/// In names, <c>nb</c> means "number of", <c>sb</c> the outdoor stages, and <c>cllr</c> the living room.
/// </remarks>
public static class EventTelemetry
{
    /// <summary>Predefined values for the arguments of analytics events.</summary>
    /// <remarks>The events contain the names of these members.</remarks>
    public enum EventPropertyValue
    {
        trotlingskill_tansy, trotlingskill_garrow, treasure_hunt, bubble_maker, poster_finder, character_skill,
        simple_player_interaction, simple_character_interaction, success, walked_away, leave_stage, change_character,
        out_of_rewards, cllr_customization, image, onboarding, saltmere_bay, beach, gardens, nimbrel_heights,
        crystallumenhall_livingroom, worldmap, unknown, tansy, garrow, pinata, livingroom, game_start, furniture,
        decoration, character, texture, cllr_onboarding, move_tansy, pickup_shimmer, start_trotlingskill, place_tansy,
        gather_activity, out_of_time
    }

    public static void AwardGift(
        string? gift_name, string? gift_progression_track, string? gift_type, string? current_stage) =>
        Log(
            nameof(AwardGift),
            (nameof(gift_name), gift_name),
            (nameof(gift_progression_track), gift_progression_track),
            (nameof(gift_type), gift_type),
            (nameof(current_stage), current_stage));

    public static void CloseActivity(
        string? activity_name,
        string? activity_type,
        string? active_character,
        int duration,
        string? exit_point,
        int tokens_reward,
        string? activity_stage) =>
        Log(
            nameof(CloseActivity),
            (nameof(activity_name), activity_name),
            (nameof(activity_type), activity_type),
            (nameof(active_character), active_character),
            (nameof(duration), duration),
            (nameof(exit_point), exit_point),
            (nameof(tokens_reward), tokens_reward),
            (nameof(activity_stage), activity_stage));

    public static void CloseGatherActivity(
        string? activity_name,
        string? active_character,
        int duration,
        string? exit_point,
        bool timed_activity,
        int time_given,
        int time_remaining,
        int nb_gather_items_max,
        int nb_gather_items_collected,
        int tokens_reward,
        string? activity_stage) =>
        Log(
            nameof(CloseGatherActivity),
            (nameof(activity_name), activity_name),
            (nameof(active_character), active_character),
            (nameof(duration), duration),
            (nameof(exit_point), exit_point),
            (nameof(timed_activity), timed_activity),
            (nameof(time_given), time_given),
            (nameof(time_remaining), time_remaining),
            (nameof(nb_gather_items_max), nb_gather_items_max),
            (nameof(nb_gather_items_collected), nb_gather_items_collected),
            (nameof(tokens_reward), tokens_reward),
            (nameof(activity_stage), activity_stage));

    public static void CloseRoomEdit(
        string? room_name,
        int duration,
        int nb_furniture_placed,
        int nb_decorations_placed,
        int nb_textures_placed,
        int nb_characters_placed,
        int nb_characters_removed,
        int nb_furniture_removed,
        int nb_decorations_removed,
        int total_nb_furniture_in_room,
        int total_nb_decorations_in_room,
        int total_nb_textures_in_room) =>
        Log(
            nameof(CloseRoomEdit),
            (nameof(room_name), room_name),
            (nameof(duration), duration),
            (nameof(nb_furniture_placed), nb_furniture_placed),
            (nameof(nb_decorations_placed), nb_decorations_placed),
            (nameof(nb_textures_placed), nb_textures_placed),
            (nameof(nb_characters_placed), nb_characters_placed),
            (nameof(nb_characters_removed), nb_characters_removed),
            (nameof(nb_furniture_removed), nb_furniture_removed),
            (nameof(nb_decorations_removed), nb_decorations_removed),
            (nameof(total_nb_furniture_in_room), total_nb_furniture_in_room),
            (nameof(total_nb_decorations_in_room), total_nb_decorations_in_room),
            (nameof(total_nb_textures_in_room), total_nb_textures_in_room));

    public static void PlaceNewItem(string? room_name, string? item_name, string? item_type) =>
        Log(
            nameof(PlaceNewItem),
            (nameof(room_name), room_name),
            (nameof(item_name), item_name),
            (nameof(item_type), item_type));

    public static void StartFtux(string? ftux_detail) =>
        Log(nameof(StartFtux), (nameof(ftux_detail), ftux_detail));

    public static void CompleteFtuxStep(string? ftux_detail, string? step_detail) =>
        Log(nameof(CompleteFtuxStep), (nameof(ftux_detail), ftux_detail), (nameof(step_detail), step_detail));

    public static void CompleteFtux(string? ftux_detail, int duration) =>
        Log(nameof(CompleteFtux), (nameof(ftux_detail), ftux_detail), (nameof(duration), duration));

    public static void EnterDollhouseStage(
        string? room_name, string? entry_point, int loading_time, bool loaded_from_hotspot) =>
        Log(
            nameof(EnterDollhouseStage),
            (nameof(room_name), room_name),
            (nameof(entry_point), entry_point),
            (nameof(loading_time), loading_time),
            (nameof(loaded_from_hotspot), loaded_from_hotspot));

    public static void ExitDollhouseStage(
        string? room_name,
        string? exit_point,
        int duration,
        int room_furniture_interactions,
        int room_decor_interactions,
        int room_character_animations_triggered,
        int room_tansy_interactions,
        int room_garrow_interactions,
        int room_wrenna_interactions,
        int room_brisa_interactions,
        int room_coralie_interactions,
        int nb_furniture_room,
        int nb_decor_room) =>
        Log(
            nameof(ExitDollhouseStage),
            (nameof(room_name), room_name),
            (nameof(exit_point), exit_point),
            (nameof(duration), duration),
            (nameof(room_furniture_interactions), room_furniture_interactions),
            (nameof(room_decor_interactions), room_decor_interactions),
            (nameof(room_character_animations_triggered), room_character_animations_triggered),
            (nameof(room_tansy_interactions), room_tansy_interactions),
            (nameof(room_garrow_interactions), room_garrow_interactions),
            (nameof(room_wrenna_interactions), room_wrenna_interactions),
            (nameof(room_brisa_interactions), room_brisa_interactions),
            (nameof(room_coralie_interactions), room_coralie_interactions),
            (nameof(nb_furniture_room), nb_furniture_room),
            (nameof(nb_decor_room), nb_decor_room));

    public static void LoadAdventureStage(
        string? location, string? entry_point, int loading_time, bool loaded_from_hotspot) =>
        Log(
            nameof(LoadAdventureStage),
            (nameof(location), location),
            (nameof(entry_point), entry_point),
            (nameof(loading_time), loading_time),
            (nameof(loaded_from_hotspot), loaded_from_hotspot));

    public static void ExitAdventureStage(
        string? exited_location,
        string? entered_location,
        string? active_character,
        int duration,
        int tokens_found,
        int tokens_earned,
        int nb_activities_completed,
        int nb_sb_object_interactions) =>
        Log(
            nameof(ExitAdventureStage),
            (nameof(exited_location), exited_location),
            (nameof(entered_location), entered_location),
            (nameof(active_character), active_character),
            (nameof(duration), duration),
            (nameof(tokens_found), tokens_found),
            (nameof(tokens_earned), tokens_earned),
            (nameof(nb_activities_completed), nb_activities_completed),
            (nameof(nb_sb_object_interactions), nb_sb_object_interactions));

    private static void Log(string name, params ReadOnlySpan<(string Key, object? Value)> arguments)
    {
        var parameters = new Dictionary<string, string>();
        foreach (var (key, value) in arguments) parameters[key] = (value as string ?? value?.ToString())!;
        KestryTelemetry.LogEvent(name, parameters);
    }
}
