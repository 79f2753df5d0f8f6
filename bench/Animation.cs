namespace Bench;

public static class Animation
{
    [Measure]
    public static void Trotlings()
    {
        var walkers = new List<Animator>();
        var body = Resources.Load<SceneObject>("Models/tansy")!;
        for (int i = 0; i < 40; i++)
        {
            var made = Objects.Copy(body, new Vector3(i * 2, 0, 0), Quaternion.Identity);
            made.AllInChildren<Renderer>().ToList().ForEach(static part => part.Enabled = false);
            var animator = made.Add<Animator>();
            animator.Controller = Resources.Load<Controller>("Animation/Trotling");
            animator.SetFloat("RunSpeed", 0.5f);            // at 0.3 m/s: between standing and walking
            walkers.Add(animator);
        }
        var (milliseconds, bytes) = Measurements.Time(() =>
        {
            foreach (var walker in walkers) walker.Transform.LocalPosition += new Vector3(0, 0, 0.005f);
            FrameLoop.Step(1 / 60f);
        }, 1000, 1000);
        Measurements.Report("frame of 40 Trotlings, a blend each", milliseconds, "ms", 0.6);
        Measurements.Report("garbage of such a frame", bytes, "bytes", 1);
        // Many people at once hear, see and do something new.
        (milliseconds, _) = Measurements.Time(() =>
        {
            foreach (var walker in walkers) walker.SetTrigger("HappyDanceTrigger");
            FrameLoop.Step(1 / 60f);
        }, 200);
        Measurements.Report("the same, all of them in a transition", milliseconds, "ms", 0.6);
    }

    [Measure]
    public static void Tweens()
    {
        for (int i = 0; i < 1000; i++)
        {
            var moved = Objects.New("Moved").Transform;
            if (i % 2 == 0) moved.MoveLocalTo(new Vector3(1, 2, 3), 1).Loops(-1, LoopKind.Yoyo);
            else moved.ScaleTo(2, 1).Loops(-1, LoopKind.Yoyo);
        }
        var (milliseconds, bytes) = Measurements.Time(static () => FrameLoop.Step(1 / 60f), 2000, 2000);
        Measurements.Report("frame of 1,000 running tweens", milliseconds, "ms", 0.1);
        Measurements.Report("garbage of such a frame", bytes, "bytes", 1);
    }
}
