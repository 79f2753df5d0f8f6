using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>The library that opens the window, receives the input and plays the sound.</summary>
/// <remarks>It stays loaded until the program ends.</remarks>
internal static class WindowLibrary
{
    /// <summary>Loads the library if necessary. The first call has to come from the main thread.</summary>
    public static void Load()
    {
        if (SDL_WasInit(SDL_InitFlags.SDL_INIT_EVENTS) != 0) return;
        SDL_SetHint(SDL_HINT_APP_NAME, App.ProductName);
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1"u8);    // DesktopApp handles them
        SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"u8);     // Window.CloseButtonClicked is raised instead
        SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"u8);
        // A click that brings the window to the front also counts in the game.
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"u8);
        // By default, each touch would also be reported as a mouse click, and each tap of a pen as a touch and as a
        // click.
        SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0"u8);
        SDL_SetHint(SDL_HINT_PEN_TOUCH_EVENTS, "0"u8);
        // 43 ms; by default, the library only requests sound for the next 21 ms, which is too short for a busy machine.
        SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, "2048"u8);
        // The library would otherwise look for a sound server and wait for it; SoundServer does that without waiting.
        if (OperatingSystem.IsLinux()) SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "alsa"u8);
        SDL_Init(SDL_InitFlags.SDL_INIT_EVENTS);
    }
}
