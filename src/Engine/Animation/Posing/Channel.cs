namespace Engine;

internal enum ChannelKind
{
    Plain,
    /// <summary>Mixed as turns are.</summary>
    Rotation,
    /// <summary>Cannot be mixed: the clip with the most weight says what it is.</summary>
    Switch
}

/// <summary>One value that clips write: the place of a bone, the colour of a picture, a component's number.</summary>
internal abstract class Channel(EngineObject moved, ChannelKind kind = ChannelKind.Plain)
{
    public readonly ChannelKind Kind = kind;
    public bool IsGone => moved.IsGone;
    public abstract Vector4 Value { get; set; }

    /// <summary>Null if there is no such thing to move.</summary>
    public static Channel? Find(Transform root, ClipTrack track)
    {
        if (Find(root, track.Path) is not { } moved) return null;
        switch (track.Property)
        {
            case "position": return new Place(moved);
            case "rotation": return new Turn(moved);
            case "scale": return new Size(moved);
            case "active": return new Activity(moved.Object);
            case "sprite": return new SpriteChannel(moved.Object);
            case "alpha" or "color": return Colored.Of(moved.Object) is { } colored ? new Tint(colored, track.Property == "alpha") : null;
        }
        int dot = track.Property.IndexOf('.');
        if (dot > 0 && KnownTypes.Find(track.Property[..dot], typeof(Component)) is { } type && moved.Object.Get(type) is { } component
            && FieldAccess.Of(component.GetType(), track.Property[(dot + 1)..]) is { } access) return new Field(component, access);
        Log.WarnOnce($"\"{moved.Name}\" has no \"{track.Property}\" for a clip to move; it stays as it is");
        return null;
    }

    /// <summary>A clip's paths begin at its model's root, which may stand somewhat below the object that is animated.</summary>
    internal static Transform? Find(Transform root, string path)
    {
        if (path.Length == 0) return root;
        if (root.Find(path) is { } found) return found;
        int slash = path.IndexOf('/');
        var first = root.FindBelow(slash < 0 ? path : path[..slash]);
        return slash < 0 ? first : first?.Find(path[(slash + 1)..]);
    }

    private sealed class Place(Transform moved) : Channel(moved)
    {
        public override Vector4 Value { get => moved.LocalPosition.AsVector4(); set => moved.LocalPosition = value.AsVector3(); }
    }

    private sealed class Turn(Transform moved) : Channel(moved, ChannelKind.Rotation)
    {
        public override Vector4 Value
        {
            get => moved.LocalRotation.AsVector4();
            set
            {
                // Many bones rest in many clips, and to turn one concerns all below it.
                if (moved.LocalRotation.AsVector4() != value) moved.LocalRotation = value.AsQuaternion();
            }
        }
    }

    private sealed class Size(Transform moved) : Channel(moved)
    {
        public override Vector4 Value
        {
            get => moved.LocalScale.AsVector4();
            set
            {
                if (moved.LocalScale != value.AsVector3()) moved.LocalScale = value.AsVector3();
            }
        }
    }

    private sealed class Activity(SceneObject moved) : Channel(moved, ChannelKind.Switch)
    {
        public override Vector4 Value { get => new(moved.ActiveSelf ? 1 : 0); set => moved.SetActive(value.X >= 0.5f); }
    }

    private sealed class Tint(Colored colored, bool onlyAlpha) : Channel(colored.Carrier)
    {
        public override Vector4 Value
        {
            get => onlyAlpha ? new(colored.Alpha, 0, 0, 0) : colored.Color.AsVector;
            set
            {
                if (onlyAlpha) colored.Alpha = value.X;
                else colored.Color = Color.From(value);
            }
        }
    }

    private sealed class Field(Component component, FieldAccess access) : Channel(component, access.IsSwitch ? ChannelKind.Switch : ChannelKind.Plain)
    {
        public override Vector4 Value { get => access.Get(component); set => access.Set(component, value); }
    }

    /// <summary>Clips number their own sprites; here all of them stand in one list.</summary>
    internal sealed class SpriteChannel(SceneObject moved) : Channel(moved, ChannelKind.Switch)
    {
        private readonly SpriteRenderer? renderer = moved.Get<SpriteRenderer>();
        private readonly Image? image = moved.Get<Image>();
        private readonly List<Sprite?> sprites = [moved.Get<SpriteRenderer>()?.Sprite ?? moved.Get<Image>()?.Sprite];

        public override Vector4 Value
        {
            get => default;
            set
            {
                var shown = sprites[(int)value.X];
                if (renderer is not null) renderer.Sprite = shown;
                else if (image is not null && !ReferenceEquals(image.Sprite, shown)) image.Sprite = shown;
            }
        }

        public ClipTrack Take(ClipTrack track)
        {
            int first = sprites.Count;
            sprites.AddRange(track.Sprites);
            return new(track.Path, track.Property, track.Times, [.. track.Values.Select(v => new Vector4(first + Math.Clamp((int)v.X, 0, track.Sprites.Length - 1)))], true);
        }
    }
}
