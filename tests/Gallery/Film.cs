using System.Globalization;
using Desktop;

namespace Gallery;

/// <summary>
/// A motion as a strip of pictures. The script says what the animator is told and when: "RunSpeed=1@0.5 GetUpTrigger@3". "MoveSpeed=2" moves the
/// body over the ground, as its own legs would.
/// </summary>
internal sealed class Film(CommandLineOptions wishes)
{
    private const int Wide = 320, High = 240;               // half of what the window draws

    private readonly List<(string What, float At)> script = [.. wishes.Text("film", "").Split(' ', StringSplitOptions.RemoveEmptyEntries)
        .Select(static word => word.Split('@')).Select(static word => (word[0], word.Length > 1 ? float.Parse(word[1], CultureInfo.InvariantCulture) : 0))];
    private Animator actor = null!;
    private float speed;

    public Texture Shoot(SceneObject model)
    {
        var body = Objects.Copy(model);
        body.Transform.LocalEuler = new(0, wishes.Number("turn", 90), 0);
        foreach (var part in wishes.Text("with", "").Split(',', StringSplitOptions.RemoveEmptyEntries))
            if (Resources.Load<SceneObject>(part) is { } worn) Objects.Copy(worn, body.Transform);
        actor = body.Add<Animator>();
        actor.Controller = Resources.Load<Controller>(wishes.Text("controller", "Animation/Trotling"));
        if (Resources.Load<SceneObject>("Models/floor") is { } floor) Objects.Copy(floor);
        Objects.New("Light").Add<SceneLighting>();
        var camera = Exhibit.AddCamera();
        camera.Transform.LocalEuler = new(wishes.Number("pitch", 12), 0, 0);

        int pictures = (int)wishes.Number("pictures", 24), columns = (int)wishes.Number("columns", 6);
        float length = wishes.Number("length", 4), time = 0;
        var strip = new Texture(Wide * columns, High * ((pictures + columns - 1) / columns));
        var picture = new Texture();
        for (int i = 0; i < pictures; i++)
        {
            for (; time <= length * i / pictures; time += 1 / 60f)
            {
                foreach (var (what, at) in script)
                    if (at <= time) Tell(what);
                script.RemoveAll(entry => entry.At <= time);
                body.Transform.Position += body.Transform.Forward * speed / 60;
                camera.Transform.LocalPosition = new Vector3(wishes.Has("still") ? 0 : body.Transform.Position.X, 0.62f, 0) - camera.Transform.Forward * wishes.Number("far", 4.4f);
                FrameLoop.Step(1 / 60f);
            }
            Painter.Current.Read(null, picture);
            int left = i % columns * Wide, bottom = strip.Height - High * (i / columns + 1);
            for (int y = 0; y < High; y++)
                for (int x = 0; x < Wide; x++) strip.Pixels[(bottom + y) * strip.Width + left + x] = picture.Sample((x + 0.5f) / Wide, (y + 0.5f) / High);
        }
        return strip;
    }

    private void Tell(string what)
    {
        var parts = what.Split('=');
        if (parts.Length == 1) actor.SetTrigger(what);
        else if (parts[0] == "MoveSpeed") speed = float.Parse(parts[1], CultureInfo.InvariantCulture);
        else actor.SetFloat(parts[0], float.Parse(parts[1], CultureInfo.InvariantCulture));
    }
}
