using System.Buffers;
using System.Runtime.InteropServices;

namespace Engine;

public enum LineBreak : byte { None, May, Must }

/// <summary>
/// Finds the positions where a line can end: after spaces and U+200B, between Thai words, and between any two Chinese
/// or Japanese characters.
/// </summary>
public static unsafe class LineBreaks
{
    private static readonly SearchValues<char> s_neverFirst = SearchValues.Create("、。，．！？：；）」』】〉》ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ…,.!?:;)%");
    private static readonly SearchValues<char> s_neverLast = SearchValues.Create("（「『【〈《([");

    /// <summary>Returns for each character whether a line can or must end before it.</summary>
    /// <remarks>The last element stands for the end of the text.</remarks>
    public static LineBreak[] Find(string text)
    {
        var breaks = new LineBreak[text.Length + 1];
        bool hasThai = false;
        for (int i = 1; i < text.Length; i++)
        {
            breaks[i] = Between(text[i - 1], text[i]);
            hasThai |= IsThai(text[i]);
        }
        if (text.EndsWith('\n')) breaks[^1] = LineBreak.Must;
        if (hasThai) ThaiWords.Find(text, breaks);
        return breaks;
    }

    private static LineBreak Between(char before, char after)
    {
        if (before == '\n') return LineBreak.Must;
        if (char.IsWhiteSpace(after) || char.IsLowSurrogate(after)) return LineBreak.None;
        if (before is ' ' or '\t' or '\u200B' or '\u3000') return LineBreak.May;
        if (before is '-' or '–' && char.IsLetter(after)) return LineBreak.May;
        if (!IsWide(before) && !IsWide(after)) return LineBreak.None;
        return s_neverFirst.Contains(after) || s_neverLast.Contains(before) ? LineBreak.None : LineBreak.May;
    }

    /// <summary>Returns whether a character is Chinese, Japanese or full-width.</summary>
    /// <remarks>Korean is excluded, because its lines end at spaces.</remarks>
    private static bool IsWide(char c) => c is
        >= '\u2E80' and < '\uAC00'
        or >= '\uF900' and < '\uFB00'
        or >= '\uFF00' and < '\uFFE0'
        or >= '\uD840' and < '\uD88F';

    private static bool IsThai(char c) => c is >= '\u0E00' and < '\u0E80';

    /// <summary>Thai words are not separated by spaces.</summary>
    /// <remarks>They are found with the ICU library, which is usually installed because .NET needs it, too.</remarks>
    private static class ThaiWords
    {
        private const int Lines = 2, Done = -1;             // constants of the ICU library: UBRK_LINE and UBRK_DONE

        private static readonly delegate* unmanaged[Cdecl]<int, byte*, char*, int, int*, nint> s_open;
        private static readonly delegate* unmanaged[Cdecl]<nint, int> s_next;
        private static readonly delegate* unmanaged[Cdecl]<nint, void> s_close;

        static ThaiWords()
        {
            // The names of the ICU functions contain the version number of the library, so try each version.
            for (int version = 90; version >= 50; version--)
            {
                if (!NativeLibrary.TryLoad($"libicuuc.so.{version}", out nint library)) continue;
                if (!NativeLibrary.TryGetExport(library, $"ubrk_open_{version}", out nint found)) continue;
                s_open = (delegate* unmanaged[Cdecl]<int, byte*, char*, int, int*, nint>)found;
                s_next = (delegate* unmanaged[Cdecl]<nint, int>)NativeLibrary.GetExport(library, $"ubrk_next_{version}");
                s_close = (delegate* unmanaged[Cdecl]<nint, void>)NativeLibrary.GetExport(library, $"ubrk_close_{version}");
                return;
            }
        }

        public static void Find(string text, LineBreak[] breaks)
        {
            int error = 0;
            nint words = 0;
            fixed (char* characters = text)
            fixed (byte* language = "th\0"u8)
            {
                if (s_open != null) words = s_open(Lines, language, characters, text.Length, &error);
                if (words == 0 || error > 0)
                {
                    // Without the ICU library, a line can end between any two Thai letters.
                    for (int i = 1; i < text.Length; i++)
                        if (IsInThai(text, i)) breaks[i] = LineBreak.May;
                    return;
                }
                for (int at = s_next(words); at != Done; at = s_next(words))
                    if (at > 0 && at < text.Length && IsInThai(text, at)) breaks[at] = LineBreak.May;
                s_close(words);
            }
        }

        private static bool IsInThai(string text, int at) => IsThai(text[at - 1]) && IsThai(text[at]);
    }
}
