using Kestry.Vellox.Props;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

/// <summary>
/// A child can't know which of two identical things is a toy and which is scenery, so both have to answer.
/// </summary>
[Trait("Process", "3")]
public sealed class ToyTests : IDisposable
{
    /// <summary>The share of a toy that may not answer, or that may answer beside itself.</summary>
    private const float MaxShare = 0.35f;

    /// <summary>Small animals that are hard to hit, because they move about.</summary>
    /// <remarks>They also answer taps on the air or water in which they do so.</remarks>
    private static readonly List<string> s_roaming = ["Bees", "DuckFamily"];

    /// <summary>Props that continue below the ground on which they stand. Only what is above it answers.</summary>
    private static readonly List<string> s_sunken = ["Bollard"];

    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    public static TheoryData<string> Locations => Game.OutdoorLocations;

    private void LoadAll(string location)
    {
        _play.StartIn(location);
        Layouts.LoadAll(_play, location);
        Layouts.LoadAllProxies(_play);
    }

    [Theory, MemberData(nameof(Locations))]
    public void Things_that_look_like_a_toy_or_a_seat_are_one(string location)
    {
        LoadAll(location);
        Dictionary<string, string> toys = [], seats = [];    // the name of a prop for each model
        foreach (var prop in Resources.LoadAll<SceneObject>("Props"))
        {
            if (prop.Get<Prop>() is not { } component) continue;
            foreach (var part in prop.AllInChildren<MeshFilter>(inactive: true))
                if (ModelOf(part) is { } model) (component is ISeat ? seats : toys).TryAdd(model, prop.Name);
        }
        Assert.NotEmpty(toys);
        Assert.NotEmpty(seats);
        var failures = new SortedSet<string>();
        foreach (var part in Objects.FindActive<MeshFilter>())
        {
            if (ModelOf(part) is not { } model) continue;
            bool isDeadSeat = seats.ContainsKey(model) && part.Object.InParents<ISeat>() is null;
            bool isDeadToy = toys.ContainsKey(model) && part.Object.InParents<Prop>() is null;
            if (!isDeadSeat && !isDeadToy) continue;
            string reaction = isDeadSeat ? "nobody can sit on it" : "it does not answer taps";
            string remedy = $"use the prop \"{(isDeadSeat ? seats : toys)[model]}\" instead of the model";
            failures.Add($"{model} at {part.Transform.Position}: {reaction}; {remedy}");
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));

        static string? ModelOf(MeshFilter part) => part.SharedMesh?.Name;
    }

    [Theory, MemberData(nameof(Locations))]
    public void Toys_answer_taps_where_they_are_visible(string location)
    {
        LoadAll(location);
        var failures = new SortedSet<string>();
        foreach (var prop in Objects.FindActive<Prop>())
        {
            if (prop is ApproachOnTouch or PlayerCharacterTouch) continue;
            if (prop.Object.GetAll<Collider>() is not [_, ..] colliders) continue;
            var picture = new Picture(prop.Object, Camera.Main!.Transform);
            if (picture.Count == 0) continue;
            var (missed, beside) = picture.Compare(colliders);
            if (missed > MaxShare && !s_sunken.Exists(prop.Name.StartsWith)) failures.Add($"{prop.Name}: {missed:P0} of its picture don't answer");
            if (beside > MaxShare && !s_roaming.Exists(prop.Name.StartsWith)) failures.Add($"{prop.Name}: {beside:P0} of what answers is beside its picture");
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));
    }

    /// <summary>What a camera sees of an object, as a grid of small squares.</summary>
    private sealed class Picture
    {
        private const float Step = 0.06f;                    // metres
        // Squares
        private const int Finger = 5;                        // that a finger covers beside its centre
        private const int Margin = 60;                       // around the picture in which a collider is noticed

        private readonly HashSet<(int X, int Y)> _squares = [];
        private readonly Vector3 _origin, _right, _up, _forward;

        public Picture(SceneObject shown, Transform camera)
        {
            (_origin, _right, _up, _forward) = (shown.Transform.Position, camera.Right, camera.Up, camera.Forward);
            foreach (var part in shown.AllInChildren<MeshRenderer>())
            {
                if (part.DrawnMesh is not { } mesh) continue;
                var points = mesh.Vertices.Select(point => Project(part.Transform.ToWorld(point))).ToArray();
                foreach (int[] corners in mesh.Triangles.Chunk(3))
                    Fill(points[corners[0]], points[corners[1]], points[corners[2]]);
            }
        }

        public int Count => _squares.Count;

        private Vector2 Project(Vector3 point)
        {
            var offset = point - _origin;
            return new(Vector3.Dot(offset, _right) / Step, Vector3.Dot(offset, _up) / Step);
        }

        private void Fill(Vector2 a, Vector2 b, Vector2 c)
        {
            float area = Cross(a, b, c);
            if (area == 0) return;
            Vector2 min = Vector2.Min(a, Vector2.Min(b, c)), max = Vector2.Max(a, Vector2.Max(b, c));
            for (int x = (int)MathF.Ceiling(min.X); x <= max.X; x++)
                for (int y = (int)MathF.Ceiling(min.Y); y <= max.Y; y++)
                {
                    var point = new Vector2(x, y);
                    bool isInside = Cross(a, b, point) * area >= 0
                        && Cross(b, c, point) * area >= 0
                        && Cross(c, a, point) * area >= 0;
                    if (isInside) _squares.Add((x, y));
                }

            static float Cross(Vector2 a, Vector2 b, Vector2 c) =>
                (b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X);
        }

        /// <summary>
        /// Returns the share of the picture that no collider covers, and the share of the colliders that is beside the
        /// picture.
        /// </summary>
        public (float Missed, float Beside) Compare(Collider[] colliders)
        {
            int hit = 0, beside = 0, missed = 0;
            int left = _squares.Min(static at => at.X), right = _squares.Max(static at => at.X);
            int bottom = _squares.Min(static at => at.Y), top = _squares.Max(static at => at.Y);
            for (int x = left - Margin; x <= right + Margin; x++)
                for (int y = bottom - Margin; y <= top + Margin; y++)
                {
                    var ray = new Ray(_origin + (_right * x + _up * y) * Step - _forward * 30, _forward);
                    bool isHit = Array.Exists(colliders, collider => Physics.Raycast(collider, ray, out _));
                    if (!isHit)
                    {
                        if (_squares.Contains((x, y))) missed++;
                        continue;
                    }
                    hit++;
                    if (!IsNear(x, y)) beside++;
                }
            return ((float)missed / Count, hit == 0 ? 0 : (float)beside / hit);
        }

        private bool IsNear(int x, int y)
        {
            for (int i = -Finger; i <= Finger; i++)
                for (int k = -Finger; k <= Finger; k++)
                    if (i * i + k * k <= Finger * Finger && _squares.Contains((x + i, y + k))) return true;
            return false;
        }
    }
}
