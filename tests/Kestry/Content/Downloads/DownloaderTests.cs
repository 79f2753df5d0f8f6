using Kestry.Downloads;

namespace Kestry.Tests.Content.Downloads;

/// <summary>Many files at a time: whose turn it is, who joins whom, and what listeners may do meanwhile.</summary>
public sealed class DownloaderTests : IDisposable
{
    private readonly DownloadFixture content = new();
    private readonly AssetDownloader downloader;
    private Play Play => content.Play;

    public DownloaderTests()
    {
        foreach (var name in "abcdef") content.Serve($"{name}.txt", name.ToString());
        content.ReadLists();
        downloader = AssetDownloader.Instance;
    }

    public void Dispose() => content.Dispose();

    private string[] Running => [.. downloader.ActiveDownloadRequests.Select(static request => request.RelativePath).Order()];

    private void StepUntilQuiet()
    {
        Play.Step(2);                                        // who was stopped gives its slot back in the next frame
        Play.StepUntil(() => downloader.ActiveDownloadRequests.Count == 0);
    }

    /// <summary>It gets no answer.</summary>
    private void Hold(string path) => content.Spoil[path] = static (_, _) => null;

    [Fact]
    public void Slots_are_taken_in_turn_and_a_higher_limit_counts_at_once()
    {
        downloader.SetMaxConcurrentRequests(2);
        foreach (var name in "abcde") Hold($"{name}.txt");
        var all = "abcde".Select(name => content.Ask($"{name}.txt")).ToArray();
        Assert.Equal(["a.txt", "b.txt"], Running);
        Assert.Equal(AssetDownloadState.Downloading, downloader.GetRequestState("c.txt"));
        downloader.AbortRequest(all[0]);
        Play.Step(2);
        Assert.Equal(["b.txt", "c.txt"], Running);
        downloader.SetMaxConcurrentRequests(3);
        Assert.Equal(["b.txt", "c.txt", "d.txt"], Running);
        Assert.Throws<ArgumentException>(() => downloader.SetMaxConcurrentRequests(0));
        downloader.ClearRequestQueue();
        content.Spoil.Clear();
        content.Events.Clear();
        all[4].StartDownload();
        downloader.AbortRequest(all[1]);
        Play.StepUntil(() => content.Events.Contains("e.txt completed"));
        Assert.Equal("b.txt Cancelled", content.Events[0]);
        downloader.SetMaxConcurrentRequests(-1);
        Assert.Equal(-1, downloader.MaxConcurrentRequests);
    }

    [Fact]
    public void New_requests_can_be_held_back()
    {
        downloader.YieldNewRequests();
        content.Ask("a.txt");
        Play.Step(10);
        Assert.Equal((AssetDownloadState.Yielded, AssetDownloadState.NotStarted, false), (downloader.GetRequestState("a.txt"), downloader.GetRequestState("b.txt"), downloader.IsDownloading));
        downloader.ResumeYieldedRequests();
        Assert.True(downloader.IsDownloading);
        StepUntilQuiet();
        Assert.Equal(["a.txt succeeded", "a.txt completed"], content.Events);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Two_requests_for_a_file_fetch_it_once_and_end_alike(bool isMissing)
    {
        if (isMissing) content.Spoil["a.txt"] = static (_, _) => HostResponse.NotFound;
        var first = content.Ask("a.txt");
        Play.Step();
        content.Calls.Clear();
        var second = RequestFactory.CreateRequest("a.txt");
        content.Listen(second, "other");
        bool wentOn = false;
        System.Collections.IEnumerator Await()
        {
            yield return second.StartDownload();
            wentOn = true;
        }
        TaskRunner.Start(Await());
        Play.StepUntil(() => wentOn);
        Assert.DoesNotContain("HEAD a.txt", content.Calls);
        Assert.Equal((first.FailReason, first.IsComplete, !isMissing), (second.FailReason, second.IsComplete, second.IsComplete));
        var end = isMissing ? "InvalidResponse" : "succeeded";
        Assert.Equal([$"a.txt {end}", $"other {end}", "a.txt completed", "other completed"], content.Events);
    }

    [Theory, InlineData(1), InlineData(-1)]
    public void Who_hears_of_a_failure_may_try_again_at_once(int slots)
    {
        downloader.SetMaxConcurrentRequests(slots);
        int tries = 0;
        content.Spoil["a.txt"] = (_, answer) => tries < 3 ? HostResponse.NotFound : answer;
        var request = RequestFactory.CreateRequest("a.txt");
        void Again(AssetDownloadRequest failed)
        {
            tries++;
            content.Listen(failed, $"try {tries}");
            failed.OnFailed += Again;
            failed.StartDownload();
        }
        request.OnFailed += Again;
        request.StartDownload();
        Play.StepUntil(() => request.IsComplete);
        StepUntilQuiet();
        Assert.Equal(["try 1 InvalidResponse", "try 1 completed", "try 2 InvalidResponse", "try 2 completed", "try 3 succeeded", "try 3 completed"], content.Events);
        Assert.False(downloader.IsDownloading);
    }

    [Fact]
    public void All_who_try_again_after_a_failure_share_one_transfer()
    {
        content.Spoil["a.txt"] = (call, answer) => call.Method == "GET" && content.Gets.Count(static get => get.Address.AbsolutePath.EndsWith("a.txt", StringComparison.Ordinal)) == 1 ? HostResponse.NotFound : answer;
        AssetDownloadRequest first = RequestFactory.CreateRequest("a.txt"), second = RequestFactory.CreateRequest("a.txt"), third = RequestFactory.CreateRequest("a.txt");
        second.OnFailed += _ => second.StartDownload();      // who came later is quicker
        first.OnCompleted += _ =>
        {
            first.StartDownload();
            third.StartDownload();
        };
        content.Calls.Clear();
        first.StartDownload();
        second.StartDownload();
        Play.StepUntil(() => first.IsComplete && second.IsComplete && third.IsComplete);
        Assert.Equal(["HEAD a.txt", "GET a.txt", "HEAD a.txt", "GET a.txt"], content.Calls);
    }

    [Fact]
    public void A_new_request_made_when_another_for_the_same_file_has_failed_is_one_of_its_own()
    {
        content.Spoil["a.txt"] = static (_, _) => HostResponse.NotFound;
        var request = RequestFactory.CreateRequest("a.txt");
        request.OnFailed += _ =>
        {
            content.Spoil.Clear();
            content.Ask("a.txt");
        };
        request.StartDownload();
        Play.StepUntil(() => content.Events.Count == 2);
        Assert.Equal(["a.txt succeeded", "a.txt completed"], content.Events);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_listener_may_end_what_it_hears_of(bool andBeginsAgain)
    {
        content.Serve("long.txt", DownloadFixture.Noise(1, 1000));
        var request = content.Ask("long.txt");
        bool wasEnded = false;
        request.OnProgressUpdated += running =>
        {
            wasEnded = true;
            downloader.AbortRequest(running);
            if (andBeginsAgain) content.Listen(running.StartDownload(), "again");
        };
        Play.StepUntil(() => wasEnded);
        Play.Step(20);
        string[] ended = ["long.txt Cancelled", "long.txt completed"];
        Assert.Empty(string.Join("\n", Play.LogLines));
        Assert.Equal(andBeginsAgain ? [.. ended, "again succeeded", "again completed"] : ended, content.Events);
        Assert.Equal((!andBeginsAgain, !andBeginsAgain, andBeginsAgain), (request.IsCancelled, request.Failed, request.HasStarted));
        Assert.False(downloader.IsDownloading);
    }

    [Fact]
    public void A_pause_ends_all_and_what_listeners_begin_then_stays()
    {
        downloader.SetMaxConcurrentRequests(2);
        foreach (var name in "abc") Hold($"{name}.txt");
        foreach (var name in "abc") content.Ask($"{name}.txt").OnFailed += _ => content.Spoil.Clear();
        downloader.GetRequest("a.txt")!.OnCompleted += _ => RequestFactory.CreateRequest("d.txt").StartDownload();
        App.SetWindowState(isVisible: false, isFocused: false);
        Assert.Equal(["a.txt Cancelled", "a.txt completed", "b.txt Cancelled", "b.txt completed", "c.txt Cancelled", "c.txt completed"], content.Events);
        StepUntilQuiet();
        Assert.Equal("d"u8.ToArray(), DownloadFixture.Here("d.txt"));
        Assert.False(downloader.IsDownloading);
    }

    [Fact]
    public void An_error_of_a_listener_is_logged_and_the_request_ends()
    {
        Play.ExpectErrors();
        var request = RequestFactory.CreateRequest("a.txt");
        request.OnSucceeded += static _ => throw new InvalidOperationException("a view that is gone");
        content.Listen(request, "a.txt");
        request.StartDownload();
        StepUntilQuiet();
        Assert.Equal(["a.txt succeeded", "a.txt completed"], content.Events);
        Assert.Contains("a view that is gone", Assert.Single(Play.LogErrors));

        content.Events.Clear();
        var bulk = AskForAll(true, "b.txt", "c.txt");
        bulk.OnChildRequestSucceeded += static _ => throw new InvalidOperationException("another one");
        StepUntilQuiet();
        Assert.Equal(["b.txt", "c.txt", "all succeeded", "all completed"], content.Events);
    }

    // ---- Several as one ----

    private BulkRequest AskForAll(bool endsWithFirstFailure, params string[] paths)
    {
        var bulk = BulkRequest.CreateOrGetRequest("toys", paths);
        bulk.AbortOnChildRequestFailed = endsWithFirstFailure;
        content.Listen(bulk, "all");
        bulk.OnChildRequestSucceeded += child => content.Events.Add(child.RelativePath);
        bulk.StartDownload();
        return bulk;
    }

    [Fact]
    public void Several_files_need_one_slot_also_those_that_somebody_else_waits_for()
    {
        downloader.SetMaxConcurrentRequests(1);
        Hold("f.txt");
        var first = content.Ask("f.txt");
        var bulk = AskForAll(true, "a.txt", "b.txt", "a.txt", "");
        RequestFactory.CreateRequest("b.txt").StartDownload();
        Assert.Same(bulk, BulkRequest.CreateOrGetRequest("toys", ["b.txt", "a.txt", "a.txt"]));
        Assert.NotSame(bulk, BulkRequest.CreateOrGetRequest("toys", ["b.txt"]));
        downloader.AbortRequest(first);
        content.Events.Clear();
        var progress = new List<float>();
        bulk.OnProgressUpdated += request => progress.Add(request.Progress);
        StepUntilQuiet();
        Assert.Equal(["a.txt", "b.txt", "all succeeded", "all completed"], content.Events);
        Assert.True(bulk.IsComplete);
        Assert.Throws<InvalidOperationException>(() => bulk.Enqueue("c.txt"));
        Assert.All(progress, static part => Assert.InRange(part, 0, 1));
    }

    [Theory]
    [InlineData(true, "a.txt", "all InvalidResponse", "all completed")]
    [InlineData(false, "a.txt", "c.txt", "all InvalidResponse", "all completed")]
    public void One_that_fails_is_told_and_does_not_count_as_come(bool endsWithFirstFailure, params string[] told)
    {
        content.Spoil["b.txt"] = static (_, _) => HostResponse.NotFound;
        var bulk = AskForAll(endsWithFirstFailure, "a.txt", "b.txt", "no extension", "c.txt");
        StepUntilQuiet();
        Assert.Equal(told, content.Events);
        Assert.Equal(("b.txt", false), (bulk.GetFailingRequest()!.RelativePath, bulk.IsComplete));
        bulk.Enqueue("d.txt");                               // it may be tried again
    }

    [Fact]
    public void One_that_is_stopped_alone_holds_nobody_up_and_all_can_be_stopped_as_one()
    {
        Hold("a.txt");
        Hold("b.txt");
        var bulk = AskForAll(false, "a.txt", "b.txt");
        Play.Step(3);
        downloader.AbortRequest(downloader.GetRequest("a.txt")!);
        Play.Step(3);
        Assert.Equal("b.txt", bulk.ActiveRequest!.RelativePath);
        downloader.AbortRequest(bulk);
        Assert.Empty(Running);
        Assert.Equal(["all Cancelled", "all completed"], content.Events);
    }

    [Fact]
    public void One_that_was_stopped_and_is_wanted_again_is_waited_for()
    {
        var request = content.Ask("a.txt");
        downloader.AbortRequest(request);
        content.Events.Clear();
        AskForAll(true, "a.txt");
        downloader.YieldNewRequests();
        request.StartDownload();
        Play.Step(3);
        Assert.Empty(content.Events);
        downloader.ResumeYieldedRequests();
        StepUntilQuiet();
        Assert.Equal(["a.txt", "all succeeded", "all completed"], content.Events);
    }

    [Fact]
    public void A_task_waits_for_all_of_them()
    {
        Hold("b.txt");
        var bulk = AskForAll(true, "a.txt", "b.txt");
        bool wentOn = false;
        TaskRunner.Start(Await());
        Play.StepFor(1);
        Assert.False(wentOn);
        downloader.AbortRequest(downloader.GetRequest("b.txt")!);
        Play.StepUntil(() => wentOn);

        System.Collections.IEnumerator Await()
        {
            yield return bulk;
            wentOn = true;
        }
    }

    [Fact]
    public void None_at_all_is_done_at_once()
    {
        AskForAll(true, "", "");
        Play.Step();
        Assert.Equal(["all succeeded", "all completed"], content.Events);
    }
}
