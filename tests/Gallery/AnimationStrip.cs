using System.Globalization;
using Desktop;

namespace Gallery;

/// <summary>
/// Draws an animation as a strip of frames. The option "--film" has the animator's parameters and triggers, each with
/// the time in seconds at which it is set: "RunSpeed=1@0.5 GetUpTrigger@3". "MoveSpeed=2" moves the model over the
/// ground, at 2 m/s.
/// </summary>
internal sealed class AnimationStrip(CommandLine options)
{
    private const int FrameWidth = 320, FrameHeight = 240;               // half the size of the window

    private readonly List<(string Command, float Time)> _commands =
        [.. options.Text("--film", "").Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(ParseCommand)];
    private Animator _animator = null!;
    private float _speed;

    public Texture Draw(SceneObject model)
    {
        var body = SceneBuilder.Copy(model);
        body.Transform.LocalEuler = new(0, options.Number("--turn", 90), 0);
        foreach (var part in options.Text("--with", "").Split(',', StringSplitOptions.RemoveEmptyEntries))
            if (Resources.Load<SceneObject>(part) is { } attachment) Objects.Copy(attachment, body.Transform);
        _animator = body.Add<Animator>();
        _animator.Controller = Resources.Load<Controller>(options.Text("--controller", "Animation/Trotling"));
        if (Resources.Load<SceneObject>("Models/floor") is { } floor) Objects.Copy(floor);
        Objects.New("Light").Add<SceneLighting>();
        var camera = SceneBuilder.AddCamera();
        camera.Transform.LocalEuler = new(options.Number("--pitch", 12), 0, 0);

        int frameCount = (int)options.Number("--pictures", 24), columns = (int)options.Number("--columns", 6);
        float seconds = options.Number("--length", 4), time = 0;
        var strip = new Texture(FrameWidth * columns, FrameHeight * ((frameCount + columns - 1) / columns));
        var frame = new Texture();
        for (int i = 0; i < frameCount; i++)
        {
            for (; time <= seconds * i / frameCount; time += 1 / 60f)
            {
                foreach (var (command, commandTime) in _commands)
                    if (commandTime <= time) Execute(command);
                _commands.RemoveAll(entry => entry.Time <= time);
                body.Transform.Position += body.Transform.Forward * _speed / 60;
                float cameraX = options.Has("--still") ? 0 : body.Transform.Position.X;
                var towardsModel = camera.Transform.Forward * options.Number("--far", 4.4f);
                camera.Transform.LocalPosition = new Vector3(cameraX, 0.62f, 0) - towardsModel;
                FrameLoop.Step(1 / 60f);
            }
            Painter.Current.Read(null, frame);
            int left = i % columns * FrameWidth, bottom = strip.Height - FrameHeight * (i / columns + 1);
            for (int y = 0; y < FrameHeight; y++)
                for (int x = 0; x < FrameWidth; x++)
                {
                    var color = frame.Sample((x + 0.5f) / FrameWidth, (y + 0.5f) / FrameHeight);
                    strip.Pixels[(bottom + y) * strip.Width + left + x] = color;
                }
        }
        return strip;
    }

    private static (string Command, float Time) ParseCommand(string word)
    {
        var parts = word.Split('@');
        return (parts[0], parts.Length > 1 ? float.Parse(parts[1], CultureInfo.InvariantCulture) : 0);
    }

    private void Execute(string command)
    {
        var parts = command.Split('=');
        if (parts.Length == 1) _animator.SetTrigger(command);
        else if (parts[0] == "MoveSpeed") _speed = float.Parse(parts[1], CultureInfo.InvariantCulture);
        else _animator.SetFloat(parts[0], float.Parse(parts[1], CultureInfo.InvariantCulture));
    }
}
