using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Characters;

/// <summary>The sounds of a character's steps on one type of ground. Each step plays a random one.</summary>
[Known]
public sealed class HoofSound
{
    /// <summary>The name of the ground object has to begin with this text. Empty for any ground.</summary>
    [Authored] public string Ground { get; private set; } = "";
    /// <summary>
    /// The material of the ground, as stored in the second UV channel of its mesh: 0 felt, 1 wood, 2 paper. -1 for any
    /// material.
    /// </summary>
    [Authored] public int Surface { get; private set; } = -1;
    [Authored] public AudioClip[] Clips { get; private set; } = [];
}

/// <summary>Plays a sound for each step of a character. The sound depends on the ground below the hoof.</summary>
public sealed class HoofSteps : Component
{
    private const float RayHeight = 0.5f;                   // metres

    /// <summary>The first entry that matches the ground is used.</summary>
    [Authored] private HoofSound[] _sounds = [];
    private AudioClip? _lastClip;

    /// <summary>Called by events in the walk animations.</summary>
    public void OnHoofDown()
    {
        var origin = Transform.Position + new Vector3(0, RayHeight, 0);
        var down = new Ray(origin, -Vector3.UnitY);
        if (!Physics.Raycast(down, out var hit, RayHeight * 2, Layers.Mask("Terrain"), TriggerMode.Ignore)) return;
        int surface = SurfaceAt(hit);
        foreach (var sound in _sounds)
        {
            if (sound.Clips.Length == 0 || sound.Surface >= 0 && sound.Surface != surface) continue;
            if (!hit.Collider.Name.StartsWith(sound.Ground, StringComparison.Ordinal)) continue;
            Play(sound.Clips);
            return;
        }
    }

    /// <summary>Plays a random clip. If there are several clips, none is played twice in a row.</summary>
    private void Play(AudioClip[] clips)
    {
        int index = Dice.Range(0, clips.Length);
        if (ReferenceEquals(clips[index], _lastClip)) index = (index + 1) % clips.Length;
        CoreServices.Get<IAudioService>()?.PlayVariedSFX(_lastClip = clips[index], isStageSFX: true);
    }

    /// <summary>
    /// Returns the material of the ground, as described at <see cref="HoofSound.Surface"/>, at the vertex nearest to
    /// the hit. Returns -1 if the mesh stores none.
    /// </summary>
    private static int SurfaceAt(Hit hit)
    {
        if (hit.Collider.Object.InChildren<MeshFilter>() is not { SharedMesh: { } mesh } filter) return -1;
        if (mesh.Uv2.Length != mesh.VertexCount) return -1;
        var position = filter.Transform.ToLocal(hit.Point);
        var (vertices, surfaces) = (mesh.Vertices, mesh.Uv2);
        int nearest = 0;
        for (int i = 1; i < vertices.Length; i++)
            if (Vector3.DistanceSquared(vertices[i], position) < Vector3.DistanceSquared(vertices[nearest], position))
                nearest = i;
        return (int)MathF.Round(surfaces[nearest].X);
    }
}
