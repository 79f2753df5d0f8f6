namespace Bench;

public static class Animation
{
    [Measure]
    public static void Blending_characters()
    {
        var walkers = new List<Animator>();
        var template = Resources.Load<SceneObject>("Models/tansy")!;
        for (int i = 0; i < 40; i++)
        {
            var character = Objects.Copy(template, new Vector3(i * 2, 0, 0), Quaternion.Identity);
            character.AllInChildren<Renderer>().ToList().ForEach(static part => part.Enabled = false);
            var animator = character.Add<Animator>();
            animator.Controller = Resources.Load<Controller>("Animation/Trotling");
            // The characters move at 0.3 m/s, at which the animator blends the clips Idle and Walk.
            animator.SetFloat("RunSpeed", 0.5f);
            walkers.Add(animator);
        }
        var (milliseconds, bytes) = Measurements.Time(() =>
        {
            foreach (var walker in walkers) walker.Transform.LocalPosition += new Vector3(0, 0, 0.005f);
            FrameLoop.Step(1 / 60f);
        }, 1000, 1000);
        Measurements.Report("animation: 40 blending characters", milliseconds, "ms", 0.6);
        Measurements.Report("animation: 40 blending characters, allocated", bytes, "bytes", 1);
        // All characters begin a transition in the same frame.
        (milliseconds, _) = Measurements.Time(() =>
        {
            foreach (var walker in walkers) walker.SetTrigger("HappyDanceTrigger");
            FrameLoop.Step(1 / 60f);
        }, 200);
        Measurements.Report("animation: 40 characters in a transition", milliseconds, "ms", 0.6);
    }

    [Measure]
    public static void Running_tweens()
    {
        for (int i = 0; i < 1000; i++)
        {
            var moved = Objects.New("Moved").Transform;
            if (i % 2 == 0) moved.MoveLocalTo(new Vector3(1, 2, 3), 1).Loops(-1, LoopKind.Yoyo);
            else moved.ScaleTo(2, 1).Loops(-1, LoopKind.Yoyo);
        }
        var (milliseconds, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), 2000, 2000);
        Measurements.Report("tweens: 1,000 running", milliseconds, "ms", 0.1);
        Measurements.Report("tweens: 1,000 running, allocated", bytes, "bytes", 1);
    }
}
