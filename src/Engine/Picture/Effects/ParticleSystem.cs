using System.Runtime.CompilerServices;

namespace Engine;

public enum EmissionShape { Point, Sphere, Box, Circle, Cone }

/// <summary>
/// A number of particles that are emitted at the same time, some seconds after the start of the effect.
/// </summary>
public record struct ParticleBurst
{
    [Authored] public float Time;
    [Authored] public int Count;
}

/// <summary>Emits many small images that move, change and fade.</summary>
/// <remarks>
/// If the effect is moved or attached to another object, existing particles stay where they are in the world. If it is
/// stopped, they live on until the end of their lifetime.
/// </remarks>
public sealed class ParticleSystem : Renderer
{
    private struct Particle
    {
        public Vector3 Position, Velocity;
        public float Age, Lifetime, Size, Angle, Spin;
        public Color32 Color;
    }

    private static readonly Material s_plain = new(Shader.Particle) { Name = "Particle", MainTexture = SoftDot() };

    private readonly Mesh _mesh = new() { Name = "Particles", PartEnds = [0] };
    private Particle[] _particles = [];
    private float _emissionRemainder;                       // fraction of a particle, for the next frame
    private bool _isEmitting;
    private int _builtFrame = -1;
    private int _playFrame;                                 // frame in which Play was called last
    private uint _seed;
    private Vector3 _lastPosition;

    public ParticleSystem()
    {
        SharedMaterials = [s_plain];
        _seed = (uint)Id * 2654435761;
    }

    /// <summary>Memory that each particle needs, in bytes.</summary>
    public static int RecordSize => Unsafe.SizeOf<Particle>();

    // ---- Emission ----

    /// <summary>Length of the effect in seconds. A looping effect starts again after this time.</summary>
    [Authored] public float Duration { get; set; } = 5;
    [Authored] public bool Loops { get; set; } = true;
    [Authored] public bool PlaysWhenEnabled { get; set; } = true;
    [Authored] public float StartDelay { get; set; }
    /// <summary>Particles per second.</summary>
    [Authored] public float Rate { get; set; } = 10;
    [Authored] public ParticleBurst[] Bursts { get; set; } = [];
    [Authored] public int MaxCount { get; set; } = 1000;

    [Authored] public EmissionShape Shape { get; set; } = EmissionShape.Cone;
    [Authored] public Vector3 ShapePosition { get; set; }
    /// <summary>
    /// The radius of a sphere or circle, the edge lengths of a box, or the diameter of the narrow end of a cone.
    /// </summary>
    [Authored] public Vector3 ShapeScale { get; set; } = Vector3.One;
    /// <summary>The angle between the side and the axis of <see cref="EmissionShape.Cone"/>, in degrees.</summary>
    /// <remarks>The cone opens along the object's z axis.</remarks>
    [Authored] public float ShapeAngle { get; set; } = 25;

    /// <summary>Whether existing particles move with the object.</summary>
    [Authored] public bool MovesAlong { get; set; }
    /// <summary>
    /// Whether particles lie in the object's xy plane, like rings on the ground, instead of facing the camera.
    /// </summary>
    [Authored] public bool LiesFlat { get; set; }

    // ---- Initial values. X is the minimum and Y the maximum ----

    [Authored] public Vector2 StartLifetime { get; set; } = new(1.5f);
    [Authored] public Vector2 StartSpeed { get; set; } = new(1);
    [Authored] public Vector2 StartSize { get; set; } = new(0.1f);
    /// <summary>In degrees.</summary>
    [Authored] public Vector2 StartAngle { get; set; }
    /// <summary>In degrees per second.</summary>
    [Authored] public Vector2 Spin { get; set; }
    /// <summary>Each particle gets one of these at random.</summary>
    [Authored] public Color[] StartColors { get; set; } = [Color.White];

    // ---- Changes during the lifetime ----

    /// <summary>Acceleration in world space, in metres per second squared.</summary>
    [Authored] public Vector3 Force { get; set; }
    /// <summary>The fraction of its speed that a particle loses per second.</summary>
    [Authored] public float Drag { get; set; }
    /// <summary>
    /// The size of a particle is multiplied by the value of this curve. The particle is emitted at time 0 of the curve,
    /// and disappears at time 1.
    /// </summary>
    [Authored] public Curve? SizeOverLife { get; set; }
    [Authored] public Curve? AlphaOverLife { get; set; }

    // ---- Playback ----

    public int Count { get; private set; }
    /// <summary>
    /// Seconds since the start of the effect or of its current loop, including <see cref="StartDelay"/>.
    /// </summary>
    public float Time { get; private set; }
    public bool IsPaused { get; private set; }
    /// <summary>Whether the effect emits new particles. Also true while it is paused.</summary>
    public bool IsEmitting => _isEmitting;
    public bool IsPlaying => _isEmitting && !IsPaused;
    /// <summary>Whether there are particles, or the effect can still emit some.</summary>
    public bool IsAlive => _isEmitting || Count > 0;

    /// <summary>Starts the effect, or resumes it after a pause.</summary>
    public void Play(bool withChildren = true)
    {
        // If an effect that doesn't loop is still running, for example after an earlier tap, start it again. Its
        // existing particles stay.
        bool isStartedAgain = !Loops && !IsPaused && FrameLoop.FrameCount > _playFrame + 1;
        if (!_isEmitting || isStartedAgain) Time = _emissionRemainder = 0;
        // Calls in consecutive frames count as one call, so they don't start the effect again and again.
        _playFrame = FrameLoop.FrameCount;
        (_isEmitting, IsPaused) = (true, false);
        if (withChildren) ForChildren(static child => child.Play(false));
    }

    /// <summary>Stops emitting. Existing particles live on.</summary>
    public void Stop(bool withChildren = true)
    {
        (_isEmitting, IsPaused) = (false, false);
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

    /// <summary>
    /// Advances the effect by some seconds, from its beginning or its current state, and pauses it there.
    /// <see cref="Play"/> resumes it.
    /// </summary>
    public void Simulate(float seconds, bool withChildren = true, bool fromBeginning = true)
    {
        if (fromBeginning)
        {
            Count = 0;
            (Time, _emissionRemainder) = (0, 0);
        }
        _isEmitting = true;
        for (float left = seconds; left > 0; left -= 1 / 30f) Advance(Math.Min(left, 1 / 30f));
        IsPaused = true;
        if (!withChildren) return;
        foreach (var child in Object.AllInChildren<ParticleSystem>())
            if (child != this) child.Simulate(seconds, false, fromBeginning);
    }

    /// <summary>Emits particles immediately, in addition to those that are due.</summary>
    public void Emit(int count)
    {
        count = Math.Min(count, MaxCount - Count);
        if (count <= 0) return;
        if (_particles.Length < Count + count)
        {
            int capacity = Math.Max(16, (Count + count) * 3 / 2);
            Array.Resize(ref _particles, Math.Min(MaxCount, capacity));
        }
        float scale = Math.Abs(Transform.WorldScale.X);
        for (int i = 0; i < count; i++) _particles[Count++] = Make(scale);
    }

    private void ForChildren(Action<ParticleSystem> call)
    {
        foreach (var child in Object.AllInChildren<ParticleSystem>())
            if (child != this) call(child);
    }

    // ---- Lifecycle ----

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        _lastPosition = Transform.VisualPosition;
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
        if (MovesAlong) MoveWithObject();
        if (!IsPaused && IsAlive) Advance(Clock.Delta);
    }

    private void MoveWithObject()
    {
        var offset = Transform.VisualPosition - _lastPosition;
        _lastPosition += offset;
        for (int i = 0; i < Count; i++) _particles[i].Position += offset;
    }

    private void Advance(float seconds)
    {
        Move(seconds);
        if (!_isEmitting) return;
        float previous = Time - StartDelay;
        Time += seconds;
        float now = Time - StartDelay;
        if (now < 0) return;
        EmitBursts(previous, now);
        _emissionRemainder += Rate * Math.Min(seconds, now);
        int due = (int)_emissionRemainder;
        _emissionRemainder -= due;
        Emit(due);
        if (now < Duration) return;
        if (!Loops) _isEmitting = false;
        else if (Duration > 0)
        {
            Time -= Duration;
            EmitBursts(0, Time - StartDelay);                // the next cycle has already begun
        }
    }

    /// <summary>Emits the bursts within a time range.</summary>
    /// <remarks>Excludes the end of the range, because the next one begins there.</remarks>
    private void EmitBursts(float from, float to)
    {
        foreach (var burst in Bursts)
            if (burst.Time >= from && burst.Time < to) Emit(burst.Count);
    }

    private void Move(float seconds)
    {
        float damping = MathF.Max(0, 1 - Drag * seconds);
        for (int i = 0; i < Count;)
        {
            ref var particle = ref _particles[i];
            particle.Age += seconds;
            if (particle.Age >= particle.Lifetime)
            {
                particle = _particles[--Count];
                continue;
            }
            particle.Velocity = (particle.Velocity + Force * seconds) * damping;
            particle.Position += particle.Velocity * seconds;
            particle.Angle += particle.Spin * seconds;
            i++;
        }
    }

    private Particle Make(float scale)
    {
        var (position, direction) = Shape switch
        {
            EmissionShape.Sphere => InSphere(),
            EmissionShape.Box => (InBox(), Vector3.UnitZ),
            EmissionShape.Circle => Outwards(OnCircle()),
            EmissionShape.Cone => InCone(),
            _ => (Vector3.Zero, Vector3.UnitZ)
        };
        return new Particle
        {
            Position = Transform.ToWorld(ShapePosition + position * ShapeScale),
            Velocity = Transform.DirectionToWorld(direction) * Between(StartSpeed) * scale,
            Lifetime = Between(StartLifetime),
            Size = Between(StartSize) * scale,
            Angle = Between(StartAngle) * Maths.ToRadians,
            Spin = Between(Spin) * Maths.ToRadians,
            Color = ChooseColor()
        };
    }

    private Vector3 InBox() => new Vector3(NextFloat(), NextFloat(), NextFloat()) - new Vector3(0.5f);

    private Color ChooseColor()
    {
        if (StartColors.Length == 0) return Color.White;
        int index = (int)(NextFloat() * StartColors.Length);
        return StartColors[Math.Min(StartColors.Length - 1, index)];
    }

    /// <summary>
    /// Returns a random number from 0 to 1. Doesn't use <see cref="Dice"/>, so that effects have no influence on random
    /// events in the game.
    /// </summary>
    private float NextFloat()
    {
        _seed = _seed * 1664525 + 1013904223;
        return (_seed >> 8) / (float)(1 << 24);
    }

    private float Between(Vector2 range) => range.X + (range.Y - range.X) * NextFloat();

    private Vector3 OnCircle()
    {
        var (sin, cos) = MathF.SinCos(NextFloat() * MathF.Tau);
        return new(cos, sin, 0);
    }

    private Vector3 OnSphere()
    {
        float z = NextFloat() * 2 - 1;
        return OnCircle() * MathF.Sqrt(1 - z * z) + new Vector3(0, 0, z);
    }

    private (Vector3, Vector3) InSphere()
    {
        var direction = OnSphere();
        return (direction * MathF.Cbrt(NextFloat()), direction);
    }

    private static (Vector3, Vector3) Outwards(Vector3 position) => (position, position);

    private (Vector3, Vector3) InCone()
    {
        var side = OnCircle() * MathF.Sqrt(NextFloat());
        return (side * 0.5f, (side * MathF.Tan(ShapeAngle * Maths.ToRadians) + Vector3.UnitZ).Normalized());
    }

    // ---- Drawing ----

    internal override Facing Facing => LiesFlat ? Facing.None : Facing.Billboard;
    internal override bool IsInWorldSpace => true;

    /// <summary>A mesh with four vertices for each particle. All four are at the centre of the particle.</summary>
    /// <remarks>
    /// The second texture coordinates are the offsets of the vertices. The shader adds them for each camera, so that
    /// every camera sees the particle from the front.
    /// </remarks>
    public override Mesh? DrawnMesh
    {
        get
        {
            if (Count == 0) return null;
            if (_builtFrame != FrameLoop.FrameCount) Build();
            return _mesh;
        }
    }

    private void Build()
    {
        _builtFrame = FrameLoop.FrameCount;
        EnsureCapacity();
        var (positions, colors, corners) = (_mesh.Vertices, _mesh.Colors, _mesh.Uv2);
        Vector3 min = new(float.MaxValue), max = new(float.MinValue);
        float largest = 0;
        for (int i = 0, vertex = 0; i < Count; i++, vertex += 4)
        {
            ref readonly var particle = ref _particles[i];
            float life = particle.Age / particle.Lifetime;
            float size = particle.Size * (SizeOverLife?.At(life) ?? 1) / 2;
            var (sin, cos) = MathF.SinCos(particle.Angle);
            Vector2 across = new Vector2(cos, sin) * size, up = new Vector2(-sin, cos) * size;
            var color = particle.Color;
            if (AlphaOverLife is not null)
                color = color with { A = (byte)(color.A * Math.Clamp(AlphaOverLife.At(life), 0, 1)) };
            corners[vertex] = -across - up;
            corners[vertex + 1] = up - across;
            corners[vertex + 2] = across + up;
            corners[vertex + 3] = across - up;
            for (int corner = vertex; corner < vertex + 4; corner++)
            {
                var position = particle.Position;
                if (LiesFlat) position += Transform.DirectionToWorld(new(corners[corner], 0));
                (positions[corner], colors[corner]) = (position, color);
            }
            min = Vector3.Min(min, particle.Position);
            max = Vector3.Max(max, particle.Position);
            largest = Math.Max(largest, size);
        }
        _mesh.PartEnds[0] = Count * 6;
        _mesh.Apply();
        _mesh.Bounds = Box.Between(min - new Vector3(largest), max + new Vector3(largest));
    }

    private void EnsureCapacity()
    {
        int needed = Count * 4;
        if (_mesh.Vertices.Length >= needed) return;
        int capacity = _particles.Length * 4;
        _mesh.Vertices = new Vector3[capacity];
        _mesh.Colors = new Color32[capacity];
        _mesh.Uv2 = new Vector2[capacity];
        _mesh.Uv = Quads.Uv(capacity / 4);
        _mesh.Triangles = Quads.Triangles(capacity / 4);
    }

    private static Texture SoftDot()
    {
        const int size = 32;
        var dot = new Texture(size, size) { Name = "Dot" };
        for (int i = 0; i < size * size; i++)
        {
            var offset = new Vector2(i % size + 0.5f - size / 2f, i / size + 0.5f - size / 2f);
            float distance = offset.Length() / (size / 2f);
            dot.Pixels[i] = Color.White.WithAlpha(Math.Clamp((1 - distance) * 3, 0, 1));
        }
        return dot;
    }
}

/// <summary>
/// Creates arrays for meshes that consist of quads. The vertices of each quad are in this order: lower left, upper
/// left, upper right, lower right.
/// </summary>
internal static class Quads
{
    public static Vector2[] Uv(int count)
    {
        var uv = new Vector2[count * 4];
        for (int i = 0; i < uv.Length; i += 4)
        {
            uv[i] = new(0, 0);
            uv[i + 1] = new(0, 1);
            uv[i + 2] = new(1, 1);
            uv[i + 3] = new(1, 0);
        }
        return uv;
    }

    public static int[] Triangles(int count)
    {
        var triangles = new int[count * 6];
        for (int i = 0, corner = 0; i < triangles.Length; i += 6, corner += 4)
        {
            ReadOnlySpan<int> quad = [corner, corner + 1, corner + 2, corner, corner + 2, corner + 3];
            quad.CopyTo(triangles.AsSpan(i));
        }
        return triangles;
    }
}
