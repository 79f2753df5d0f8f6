using System.Runtime.CompilerServices;

namespace Engine;

public enum EmissionShape { Point, Sphere, Box, Circle, Cone }

/// <summary>So many at once, that many seconds after the beginning.</summary>
public record struct ParticleBurst
{
    [Authored] public float Time;
    [Authored] public int Count;
}

/// <summary>
/// Many small pictures that fly off, change and fade. Those in the air stay where they are in the world when the effect is moved or hung
/// somewhere else, and finish their flight when it is stopped.
/// </summary>
public sealed class ParticleSystem : Renderer
{
    private struct Particle
    {
        public Vector3 Position, Velocity;
        public float Age, Lifetime, Size, Angle, Spin;
        public Color32 Color;
    }

    private static readonly Material plain = new(Shader.Particle) { Name = "Particle", MainTexture = SoftDot() };

    private readonly Mesh mesh = new() { Name = "Particles", PartEnds = [0] };
    private Particle[] particles = [];
    private float rest;                                      // of a particle that is due
    private bool isEmitting;
    private int builtIn = -1;
    private int toldIn;                                     // the frame in which it was last told to play
    private uint seed;
    private Vector3 lastPlace;

    public ParticleSystem()
    {
        SharedMaterials = [plain];
        seed = (uint)Id * 2654435761;
    }

    /// <summary>What one of them takes in memory, in bytes.</summary>
    public static int RecordSize => Unsafe.SizeOf<Particle>();

    // ---- How they come ----

    /// <summary>Seconds of the effect; a looping one then begins anew.</summary>
    [Authored] public float Duration { get; set; } = 5;
    [Authored] public bool Loops { get; set; } = true;
    [Authored] public bool PlaysWhenEnabled { get; set; } = true;
    [Authored] public float StartDelay { get; set; }
    /// <summary>In a second.</summary>
    [Authored] public float Rate { get; set; } = 10;
    [Authored] public ParticleBurst[] Bursts { get; set; } = [];
    [Authored] public int MaxCount { get; set; } = 1000;

    [Authored] public EmissionShape Shape { get; set; } = EmissionShape.Cone;
    [Authored] public Vector3 ShapePosition { get; set; }
    [Authored] public Vector3 ShapeScale { get; set; } = Vector3.One;
    /// <summary>Of a cone, in degrees away from its middle, which is the object's z.</summary>
    [Authored] public float ShapeAngle { get; set; } = 25;

    /// <summary>Those in the air go with the object when it is moved.</summary>
    [Authored] public bool MovesAlong { get; set; }
    /// <summary>They don't turn to the viewer, but lie as the object's x and y do: rings on the ground.</summary>
    [Authored] public bool LiesFlat { get; set; }

    // ---- How they are; pairs are the least and the most ----

    [Authored] public Vector2 StartLifetime { get; set; } = new(1.5f);
    [Authored] public Vector2 StartSpeed { get; set; } = new(1);
    [Authored] public Vector2 StartSize { get; set; } = new(0.1f);
    /// <summary>Degrees.</summary>
    [Authored] public Vector2 StartAngle { get; set; }
    /// <summary>Degrees in a second.</summary>
    [Authored] public Vector2 Spin { get; set; }
    /// <summary>Each begins with one of these.</summary>
    [Authored] public Color[] StartColors { get; set; } = [Color.White];

    // ---- What becomes of them ----

    /// <summary>In the world, in metres a second each second.</summary>
    [Authored] public Vector3 Force { get; set; }
    /// <summary>The part of its speed that a particle loses in a second.</summary>
    [Authored] public float Drag { get; set; }
    /// <summary>Over its life, from 0 to 1.</summary>
    [Authored] public Curve? SizeOverLife { get; set; }
    [Authored] public Curve? AlphaOverLife { get; set; }

    // ---- Playing ----

    public int Count { get; private set; }
    public float Time { get; private set; }
    public bool IsPaused { get; private set; }
    /// <summary>It still sends out new ones, or would if it weren't paused.</summary>
    public bool IsEmitting => isEmitting;
    public bool IsPlaying => isEmitting && !IsPaused;
    /// <summary>There is something to be seen, or will be.</summary>
    public bool IsAlive => isEmitting || Count > 0;

    /// <summary>
    /// One that does not loop begins anew, with what is in the air beside it: each tap has its puff. A paused one goes on, and so does one that is
    /// told so in each frame.
    /// </summary>
    public void Play(bool withChildren = true)
    {
        if (!isEmitting || !Loops && !IsPaused && FrameLoop.FrameCount > toldIn + 1) (Time, rest) = (0, 0);
        toldIn = FrameLoop.FrameCount;
        (isEmitting, IsPaused) = (true, false);
        if (withChildren) ForChildren(static child => child.Play(false));
    }

    /// <summary>No new ones come; the others fly on.</summary>
    public void Stop(bool withChildren = true)
    {
        (isEmitting, IsPaused) = (false, false);
        if (withChildren) ForChildren(static child => child.Stop(false));
    }

    public void Pause(bool withChildren = true)
    {
        IsPaused = true;
        if (withChildren) ForChildren(static child => child.Pause(false));
    }

    public void Clear(bool withChildren = true)
    {
        Count = 0;
        if (withChildren) ForChildren(static child => child.Clear(false));
    }

    /// <summary>Puts it forward to a moment and holds it there: from the beginning, or from now. <see cref="Play"/> goes on from it.</summary>
    public void Simulate(float seconds, bool withChildren = true, bool fromBeginning = true)
    {
        if (fromBeginning)
        {
            Count = 0;
            (Time, rest) = (0, 0);
        }
        isEmitting = true;
        for (float left = seconds; left > 0; left -= 1 / 30f) Advance(Math.Min(left, 1 / 30f));
        IsPaused = true;
        if (!withChildren) return;
        foreach (var child in Object.AllInChildren<ParticleSystem>())
            if (child != this) child.Simulate(seconds, false, fromBeginning);
    }

    /// <summary>At once, besides those that are due.</summary>
    public void Emit(int count)
    {
        count = Math.Min(count, MaxCount - Count);
        if (count <= 0) return;
        if (particles.Length < Count + count) Array.Resize(ref particles, Math.Min(MaxCount, Math.Max(16, (Count + count) * 3 / 2)));
        float scale = Math.Abs(Transform.WorldScale.X);
        for (int i = 0; i < count; i++) particles[Count++] = Make(scale);
    }

    private void ForChildren(Action<ParticleSystem> call)
    {
        foreach (var child in Object.AllInChildren<ParticleSystem>())
            if (child != this) call(child);
    }

    // ---- Life ----

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        lastPlace = Transform.VisualPosition;
        if (PlaysWhenEnabled) Play(false);
    }

    protected internal override void OnDisabled()
    {
        base.OnDisabled();
        Stop(false);
        Count = 0;
    }

    protected internal override void LateUpdate()
    {
        if (MovesAlong) Carry();
        if (!IsPaused && IsAlive) Advance(Clock.Delta);
    }

    private void Carry()
    {
        var way = Transform.VisualPosition - lastPlace;
        lastPlace += way;
        for (int i = 0; i < Count; i++) particles[i].Position += way;
    }

    private void Advance(float seconds)
    {
        Move(seconds);
        if (!isEmitting) return;
        float before = Time - StartDelay;
        Time += seconds;
        float now = Time - StartDelay;
        if (now < 0) return;
        foreach (var burst in Bursts)
            if (burst.Time < now && burst.Time >= before || burst.Time == 0 && before <= 0) Emit(burst.Count);
        rest += Rate * Math.Min(seconds, now);
        int due = (int)rest;
        rest -= due;
        Emit(due);
        if (now < Duration) return;
        if (Loops) Time -= Duration;
        else isEmitting = false;
    }

    private void Move(float seconds)
    {
        float kept = MathF.Max(0, 1 - Drag * seconds);
        for (int i = 0; i < Count;)
        {
            ref var particle = ref particles[i];
            particle.Age += seconds;
            if (particle.Age >= particle.Lifetime)
            {
                particle = particles[--Count];
                continue;
            }
            particle.Velocity = (particle.Velocity + Force * seconds) * kept;
            particle.Position += particle.Velocity * seconds;
            particle.Angle += particle.Spin * seconds;
            i++;
        }
    }

    private Particle Make(float scale)
    {
        var (place, way) = Shape switch
        {
            EmissionShape.Sphere => OnSphere() is var p ? (p * MathF.Cbrt(Chance()), p) : default,
            EmissionShape.Box => (new Vector3(Chance(), Chance(), Chance()) - new Vector3(0.5f), Vector3.UnitZ),
            EmissionShape.Circle => OnCircle() is var p ? (p, p) : default,
            EmissionShape.Cone => InCone(),
            _ => (Vector3.Zero, Vector3.UnitZ)
        };
        return new Particle
        {
            Position = Transform.ToWorld(ShapePosition + place * ShapeScale),
            Velocity = Transform.DirectionToWorld(way) * Between(StartSpeed) * scale,
            Lifetime = Between(StartLifetime), Size = Between(StartSize) * scale,
            Angle = Between(StartAngle) * Maths.ToRadians, Spin = Between(Spin) * Maths.ToRadians,
            Color = StartColors.Length == 0 ? Color.White : StartColors[Math.Min(StartColors.Length - 1, (int)(Chance() * StartColors.Length))]
        };
    }

    /// <summary>Its own: what flies about must not change how the game's dice fall.</summary>
    private float Chance()
    {
        seed = seed * 1664525 + 1013904223;
        return (seed >> 8) / (float)(1 << 24);
    }

    private float Between(Vector2 range) => range.X + (range.Y - range.X) * Chance();

    private Vector3 OnCircle()
    {
        var (sin, cos) = MathF.SinCos(Chance() * MathF.Tau);
        return new(cos, sin, 0);
    }

    private Vector3 OnSphere()
    {
        float z = Chance() * 2 - 1;
        return OnCircle() * MathF.Sqrt(1 - z * z) + new Vector3(0, 0, z);
    }

    private (Vector3, Vector3) InCone()
    {
        var side = OnCircle() * MathF.Sqrt(Chance());
        return (side * 0.5f, (side * MathF.Tan(ShapeAngle * Maths.ToRadians) + Vector3.UnitZ).Normalized());
    }

    // ---- What is drawn ----

    internal override Facing Facing => LiesFlat ? Facing.None : Facing.Billboard;
    internal override bool IsInWorldSpace => true;

    /// <summary>Each is four corners at its middle; which way they go is told beside them, since every camera sees them from the front.</summary>
    public override Mesh? DrawnMesh
    {
        get
        {
            if (Count == 0) return null;
            if (builtIn != FrameLoop.FrameCount) Build();
            return mesh;
        }
    }

    private void Build()
    {
        builtIn = FrameLoop.FrameCount;
        MakeRoom();
        var (places, colors, corners) = (mesh.Vertices, mesh.Colors, mesh.Uv2);
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        float largest = 0;
        for (int i = 0, vertex = 0; i < Count; i++, vertex += 4)
        {
            ref readonly var particle = ref particles[i];
            float life = particle.Age / particle.Lifetime;
            float size = particle.Size * (SizeOverLife?.At(life) ?? 1) / 2;
            var (sin, cos) = MathF.SinCos(particle.Angle);
            Vector2 across = new Vector2(cos, sin) * size, up = new Vector2(-sin, cos) * size;
            var color = AlphaOverLife is null ? particle.Color : particle.Color with { A = (byte)(particle.Color.A * Math.Clamp(AlphaOverLife.At(life), 0, 1)) };
            (corners[vertex], corners[vertex + 1], corners[vertex + 2], corners[vertex + 3]) = (-across - up, up - across, across + up, across - up);
            for (int corner = vertex; corner < vertex + 4; corner++)
            {
                var place = particle.Position;
                if (LiesFlat) place += Transform.DirectionToWorld(new(corners[corner], 0));
                (places[corner], colors[corner]) = (place, color);
            }
            min = Vector3.Min(min, particle.Position);
            max = Vector3.Max(max, particle.Position);
            largest = Math.Max(largest, size);
        }
        mesh.PartEnds[0] = Count * 6;
        mesh.Apply();
        mesh.Bounds = Box.Between(min - new Vector3(largest), max + new Vector3(largest));
    }

    private void MakeRoom()
    {
        int needed = Count * 4;
        if (mesh.Vertices.Length >= needed) return;
        int room = particles.Length * 4;
        (mesh.Vertices, mesh.Colors, mesh.Uv2) = (new Vector3[room], new Color32[room], new Vector2[room]);
        mesh.Uv = Quads.Uv(room / 4);
        mesh.Triangles = Quads.Triangles(room / 4);
    }

    private static Texture SoftDot()
    {
        const int size = 32;
        var dot = new Texture(size, size) { Name = "Dot" };
        for (int i = 0; i < size * size; i++)
        {
            float far = new Vector2(i % size + 0.5f - size / 2f, i / size + 0.5f - size / 2f).Length() / (size / 2f);
            dot.Pixels[i] = Color.White.WithAlpha(Math.Clamp((1 - far) * 3, 0, 1));
        }
        return dot;
    }
}

/// <summary>Rows of four corners each: lower left, upper left, upper right, lower right.</summary>
internal static class Quads
{
    public static Vector2[] Uv(int count)
    {
        var uv = new Vector2[count * 4];
        for (int i = 0; i < uv.Length; i += 4) (uv[i], uv[i + 1], uv[i + 2], uv[i + 3]) = (new(0, 0), new(0, 1), new(1, 1), new(1, 0));
        return uv;
    }

    public static int[] Triangles(int count)
    {
        var triangles = new int[count * 6];
        for (int i = 0, corner = 0; i < triangles.Length; i += 6, corner += 4)
            (triangles[i], triangles[i + 1], triangles[i + 2], triangles[i + 3], triangles[i + 4], triangles[i + 5]) = (corner, corner + 1, corner + 2, corner, corner + 2, corner + 3);
        return triangles;
    }
}
