namespace Engine;

internal enum ChannelKind
{
    Plain,
    /// <summary>A quaternion, which is normalized after blending.</summary>
    Rotation,
    /// <summary>Cannot be blended: the clip with the highest weight sets the value.</summary>
    Switch
}

/// <summary>
/// One value that clips animate, such as the position of a bone, the colour of an image or a number of a component.
/// </summary>
internal abstract class Channel(EngineObject target, ChannelKind kind = ChannelKind.Plain)
{
    public readonly ChannelKind Kind = kind;
    public bool IsGone => target.IsGone;
    public abstract Vector4 Value { get; set; }

    /// <summary>Returns null if the object or the property does not exist.</summary>
    public static Channel? Find(Transform root, ClipTrack track)
    {
        if (Find(root, track.Path) is not { } target) return null;
        switch (track.Property)
        {
            case "position": return new PositionChannel(target);
            case "rotation": return new RotationChannel(target);
            case "scale": return new ScaleChannel(target);
            case "active": return new ActiveChannel(target.Object);
            case "sprite": return new SpriteChannel(target.Object);
            case "alpha" or "color":
                bool onlyAlpha = track.Property == "alpha";
                return Colored.Of(target.Object) is { } colored ? new ColorChannel(colored, onlyAlpha) : null;
        }
        int dot = track.Property.IndexOf('.');
        if (dot > 0)
        {
            var field = FindField(target.Object, track.Property[..dot], track.Property[(dot + 1)..]);
            if (field is not null) return field;
        }
        Log.WarnOnce($"\"{target.Name}\" has no property \"{track.Property}\" that clips can animate; the track is ignored");
        return null;
    }

    private static FieldChannel? FindField(SceneObject o, string typeName, string field)
    {
        if (KnownTypes.Find(typeName, typeof(Component)) is not { } type) return null;
        if (o.Get(type) is not { } component) return null;
        return FieldAccess.Of(component.GetType(), field) is { } access ? new FieldChannel(component, access) : null;
    }

    /// <summary>Finds an object by its path in a clip.</summary>
    /// <remarks>Paths begin at the root of the model, which may be some levels below the animated object.</remarks>
    internal static Transform? Find(Transform root, string path)
    {
        if (path.Length == 0) return root;
        if (root.Find(path) is { } found) return found;
        int slash = path.IndexOf('/');
        var first = root.FindBelow(slash < 0 ? path : path[..slash]);
        return slash < 0 ? first : first?.Find(path[(slash + 1)..]);
    }

    private sealed class PositionChannel(Transform target) : Channel(target)
    {
        public override Vector4 Value
        {
            get => target.LocalPosition.AsVector4();
            set => target.LocalPosition = value.AsVector3();
        }
    }

    private sealed class RotationChannel(Transform target) : Channel(target, ChannelKind.Rotation)
    {
        public override Vector4 Value
        {
            get => target.LocalRotation.AsVector4();
            set
            {
                // Skips unchanged rotations: most clips leave many bones as they are, and setting a rotation also
                // updates all children.
                if (target.LocalRotation.AsVector4() != value) target.LocalRotation = value.AsQuaternion();
            }
        }
    }

    private sealed class ScaleChannel(Transform target) : Channel(target)
    {
        public override Vector4 Value
        {
            get => target.LocalScale.AsVector4();
            set
            {
                if (target.LocalScale != value.AsVector3()) target.LocalScale = value.AsVector3();
            }
        }
    }

    private sealed class ActiveChannel(SceneObject target) : Channel(target, ChannelKind.Switch)
    {
        public override Vector4 Value
        {
            get => new(target.ActiveSelf ? 1 : 0);
            set => target.SetActive(value.X >= 0.5f);
        }
    }

    private sealed class ColorChannel(Colored colored, bool onlyAlpha) : Channel(colored.Carrier)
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

    private sealed class FieldChannel(Component component, FieldAccess access)
        : Channel(component, access.IsSwitch ? ChannelKind.Switch : ChannelKind.Plain)
    {
        public override Vector4 Value { get => access.Get(component); set => access.Set(component, value); }
    }

    /// <summary>
    /// Switches between sprites. Each clip has its own list of sprites, so this class joins them into one list, with
    /// new indices.
    /// </summary>
    internal sealed class SpriteChannel(SceneObject target) : Channel(target, ChannelKind.Switch)
    {
        private readonly SpriteRenderer? _renderer = target.Get<SpriteRenderer>();
        private readonly Image? _image = target.Get<Image>();
        private readonly List<Sprite?> _sprites = [target.Get<SpriteRenderer>()?.Sprite ?? target.Get<Image>()?.Sprite];

        public override Vector4 Value
        {
            // Index 0 is the sprite that the object had before any clip changed it.
            get => default;
            set
            {
                var shown = _sprites[(int)value.X];
                if (_renderer is not null) _renderer.Sprite = shown;
                else if (_image is not null && !ReferenceEquals(_image.Sprite, shown)) _image.Sprite = shown;
            }
        }

        /// <summary>Adds the sprites of a track to the list of this channel.</summary>
        /// <remarks>Returns a copy of the track whose values are indices in this list.</remarks>
        public ClipTrack AddSprites(ClipTrack track)
        {
            int first = _sprites.Count;
            _sprites.AddRange(track.Sprites);
            int last = track.Sprites.Length - 1;
            var indices = track.Values.Select(v => new Vector4(first + Math.Clamp((int)v.X, 0, last)));
            return new(track.Path, track.Property, track.Times, [.. indices], true);
        }
    }
}
