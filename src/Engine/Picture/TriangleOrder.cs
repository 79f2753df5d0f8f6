namespace Engine;

/// <summary>
/// Puts triangles that share corners one after the other: who draws them has worked out most corners already. It walks over the mesh as one peels
/// an apple, always on around the corner that was met longest ago and is still remembered.
/// </summary>
internal static class TriangleOrder
{
    private const int Remembered = 24;                       // corners

    public static int[] Sort(int[] triangles, int cornerCount)
    {
        var firstOf = new int[cornerCount + 1];              // the triangles around each corner lie together
        foreach (int corner in triangles) firstOf[corner + 1]++;
        for (int i = 0; i < cornerCount; i++) firstOf[i + 1] += firstOf[i];
        var around = new int[triangles.Length];
        var filled = firstOf.AsSpan(0, cornerCount).ToArray();
        for (int i = 0; i < triangles.Length; i++) around[filled[triangles[i]]++] = i / 3;

        var left = new int[cornerCount];                     // triangles that are still to come
        for (int i = 0; i < cornerCount; i++) left[i] = firstOf[i + 1] - firstOf[i];
        var met = new int[cornerCount];
        var isDone = new bool[triangles.Length / 3];
        var sorted = new int[triangles.Length];
        var waiting = new Stack<int>();
        int count = 0, now = Remembered + 1, next = -1, untouched = 0;
        for (int corner = Next(); corner >= 0; corner = Next())
        {
            int first = count;
            for (int i = firstOf[corner]; i < firstOf[corner + 1]; i++)
            {
                if (isDone[around[i]]) continue;
                isDone[around[i]] = true;
                for (int at = around[i] * 3; at < around[i] * 3 + 3; at++)
                {
                    int own = sorted[count++] = triangles[at];
                    waiting.Push(own);
                    left[own]--;
                    if (now - met[own] > Remembered) met[own] = now++;
                }
            }
            next = Oldest(first);
        }
        return sorted;

        // Of those just met: what would be forgotten before all around it is done comes last.
        int Oldest(int first)
        {
            int best = -1, oldest = -1;
            for (int i = first; i < count; i++)
            {
                if (left[sorted[i]] == 0) continue;
                int age = now - met[sorted[i]] + 2 * left[sorted[i]] <= Remembered ? now - met[sorted[i]] : 0;
                if (age > oldest) (oldest, best) = (age, sorted[i]);
            }
            return best;
        }

        int Next()
        {
            if (next >= 0) return next;
            while (waiting.TryPop(out int corner))
                if (left[corner] > 0) return corner;
            while (untouched < cornerCount && left[untouched] == 0) untouched++;
            return untouched < cornerCount ? untouched : -1;
        }
    }
}
