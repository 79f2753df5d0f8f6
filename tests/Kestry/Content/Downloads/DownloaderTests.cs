using Kestry.Downloads;

namespace Kestry.Tests.Content.Downloads;

/// <summary>
/// Tests several downloads at the same time. Some of them wait in a queue, share the download of a file, or are started
/// or cancelled by event handlers.
/// </summary>
public sealed class DownloaderTests : IDisposable
{
    private readonly DownloadFixture _content = new();
    private readonly AssetDownloader _downloader;

    public DownloaderTests()
    {
        foreach (var name in "abcdef") _content.Serve($"{name}.txt", name.ToString());
        _content.LoadManifests();
        _downloader = AssetDownloader.Instance;
    }

    private Play Play => _content.Play;

    public void Dispose() => _content.Dispose();

    private string[] Running =>
        [.. _downloader.ActiveDownloadRequests.Select(static request => request.RelativePath).Order()];

    private void StepUntilIdle()
    {
        Play.Step(2);                                        // a cancelled request releases its slot in the next frame
        Play.StepUntil(() => _downloader.ActiveDownloadRequests.Count == 0);
    }

    /// <summary>Requests for this file get no response.</summary>
    private void BlockResponse(string path) => _content.ResponseOverrides[path] = static (_, _) => null;

    [Fact]
    public void Queued_requests_start_in_order_when_a_slot_is_free()
    {
        _downloader.SetMaxConcurrentRequests(2);
        foreach (var name in "abcde") BlockResponse($"{name}.txt");
        var all = "abcde".Select(name => _content.Start($"{name}.txt")).ToArray();
        Assert.Equal(["a.txt", "b.txt"], Running);
        Assert.Equal(AssetDownloadState.Downloading, _downloader.GetRequestState("c.txt"));
        _downloader.AbortRequest(all[0]);
        Play.Step(2);
        Assert.Equal(["b.txt", "c.txt"], Running);
        _downloader.SetMaxConcurrentRequests(3);
        Assert.Equal(["b.txt", "c.txt", "d.txt"], Running);
        Assert.Throws<ArgumentException>(() => _downloader.SetMaxConcurrentRequests(0));
        _downloader.ClearRequestQueue();
        _content.ResponseOverrides.Clear();
        _content.Events.Clear();
        all[4].StartDownload();
        _downloader.AbortRequest(all[1]);
        Play.StepUntil(() => _content.Events.Contains("e.txt completed"));
        Assert.Equal("b.txt Cancelled", _content.Events[0]);
        _downloader.SetMaxConcurrentRequests(-1);
        Assert.Equal(-1, _downloader.MaxConcurrentRequests);
    }

    [Fact]
    public void YieldNewRequests_delays_new_requests_until_ResumeYieldedRequests()
    {
        _downloader.YieldNewRequests();
        _content.Start("a.txt");
        Play.Step(10);
        Assert.Equal(
            (AssetDownloadState.Yielded, AssetDownloadState.NotStarted, false),
            (_downloader.GetRequestState("a.txt"), _downloader.GetRequestState("b.txt"), _downloader.IsDownloading));
        _downloader.ResumeYieldedRequests();
        Assert.True(_downloader.IsDownloading);
        StepUntilIdle();
        Assert.Equal(["a.txt succeeded", "a.txt completed"], _content.Events);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Requests_for_the_same_file_share_a_download_and_its_result(bool isMissing)
    {
        if (isMissing) _content.ResponseOverrides["a.txt"] = static (_, _) => HostResponse.NotFound;
        var first = _content.Start("a.txt");
        Play.Step();
        _content.Calls.Clear();
        var second = RequestFactory.CreateRequest("a.txt");
        _content.RecordEvents(second, "other");
        bool hasContinued = false;
        System.Collections.IEnumerator WaitForRequest()
        {
            yield return second.StartDownload();
            hasContinued = true;
        }
        TaskRunner.Start(WaitForRequest());
        Play.StepUntil(() => hasContinued);
        Assert.DoesNotContain("HEAD a.txt", _content.Calls);
        Assert.Equal(
            (first.FailReason, first.IsComplete, !isMissing),
            (second.FailReason, second.IsComplete, second.IsComplete));
        var end = isMissing ? "InvalidResponse" : "succeeded";
        Assert.Equal([$"a.txt {end}", $"other {end}", "a.txt completed", "other completed"], _content.Events);
    }

    [Theory, InlineData(1), InlineData(-1)]
    public void Failure_handler_can_restart_its_request(int slots)
    {
        _downloader.SetMaxConcurrentRequests(slots);
        int tries = 0;
        _content.ResponseOverrides["a.txt"] = (_, response) => tries < 3 ? HostResponse.NotFound : response;
        var request = RequestFactory.CreateRequest("a.txt");
        void Restart(AssetDownloadRequest failed)
        {
            tries++;
            _content.RecordEvents(failed, $"try {tries}");
            failed.OnFailed += Restart;
            failed.StartDownload();
        }
        request.OnFailed += Restart;
        request.StartDownload();
        Play.StepUntil(() => request.IsComplete);
        StepUntilIdle();
        Assert.Equal(["try 1 InvalidResponse", "try 1 completed", "try 2 InvalidResponse", "try 2 completed", "try 3 succeeded", "try 3 completed"], _content.Events);
        Assert.False(_downloader.IsDownloading);
    }

    [Fact]
    public void Requests_that_are_restarted_after_a_failure_share_one_download()
    {
        _content.ResponseOverrides["a.txt"] = (call, response) =>
        {
            var paths = _content.DownloadCalls.Select(static get => get.Address.AbsolutePath);
            bool isFirst = paths.Count(static path => path.EndsWith("a.txt", StringComparison.Ordinal)) == 1;
            return call.Method == "GET" && isFirst ? HostResponse.NotFound : response;
        };
        AssetDownloadRequest first = RequestFactory.CreateRequest("a.txt");
        AssetDownloadRequest second = RequestFactory.CreateRequest("a.txt");
        AssetDownloadRequest third = RequestFactory.CreateRequest("a.txt");
        second.OnFailed += _ => second.StartDownload();      // restarts the second request before the first one
        first.OnCompleted += _ =>
        {
            first.StartDownload();
            third.StartDownload();
        };
        _content.Calls.Clear();
        first.StartDownload();
        second.StartDownload();
        Play.StepUntil(() => first.IsComplete && second.IsComplete && third.IsComplete);
        Assert.Equal(["HEAD a.txt", "GET a.txt", "HEAD a.txt", "GET a.txt"], _content.Calls);
    }

    [Fact]
    public void Failure_handler_can_start_a_new_download_of_the_same_file()
    {
        _content.ResponseOverrides["a.txt"] = static (_, _) => HostResponse.NotFound;
        var request = RequestFactory.CreateRequest("a.txt");
        request.OnFailed += _ =>
        {
            _content.ResponseOverrides.Clear();
            _content.Start("a.txt");
        };
        request.StartDownload();
        Play.StepUntil(() => _content.Events.Count == 2);
        Assert.Equal(["a.txt succeeded", "a.txt completed"], _content.Events);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Progress_handler_can_cancel_and_restart_its_request(bool restarts)
    {
        _content.Serve("long.txt", DownloadFixture.RandomBytes(1, 1000));
        var request = _content.Start("long.txt");
        bool wasEnded = false;
        request.OnProgressUpdated += running =>
        {
            wasEnded = true;
            _downloader.AbortRequest(running);
            if (restarts) _content.RecordEvents(running.StartDownload(), "again");
        };
        Play.StepUntil(() => wasEnded);
        Play.Step(20);
        string[] ended = ["long.txt Cancelled", "long.txt completed"];
        Assert.Empty(string.Join("\n", Play.LogLines));
        Assert.Equal(restarts ? [.. ended, "again succeeded", "again completed"] : ended, _content.Events);
        Assert.Equal((!restarts, !restarts, restarts), (request.IsCancelled, request.Failed, request.HasStarted));
        Assert.False(_downloader.IsDownloading);
    }

    [Fact]
    public void Pausing_the_app_cancels_current_requests_but_not_those_started_by_their_handlers()
    {
        _downloader.SetMaxConcurrentRequests(2);
        foreach (var name in "abc") BlockResponse($"{name}.txt");
        foreach (var name in "abc") _content.Start($"{name}.txt").OnFailed += _ => _content.ResponseOverrides.Clear();
        _downloader.GetRequest("a.txt")!.OnCompleted += _ => RequestFactory.CreateRequest("d.txt").StartDownload();
        App.SetWindowState(isVisible: false, isFocused: false);
        Assert.Equal(["a.txt Cancelled", "a.txt completed", "b.txt Cancelled", "b.txt completed", "c.txt Cancelled", "c.txt completed"], _content.Events);
        StepUntilIdle();
        Assert.Equal("d"u8.ToArray(), DownloadFixture.ReadLocalFile("d.txt"));
        Assert.False(_downloader.IsDownloading);
    }

    [Fact]
    public void Exception_in_an_event_handler_is_logged_and_the_request_ends()
    {
        Play.ExpectErrors();
        var request = RequestFactory.CreateRequest("a.txt");
        request.OnSucceeded += static _ => throw new InvalidOperationException("destroyed view");
        _content.RecordEvents(request, "a.txt");
        request.StartDownload();
        StepUntilIdle();
        Assert.Equal(["a.txt succeeded", "a.txt completed"], _content.Events);
        Assert.Contains("destroyed view", Assert.Single(Play.LogErrors));

        _content.Events.Clear();
        var bulk = StartBulkRequest(true, "b.txt", "c.txt");
        bulk.OnChildRequestSucceeded += static _ => throw new InvalidOperationException("another one");
        StepUntilIdle();
        Assert.Equal(["b.txt", "c.txt", "all succeeded", "all completed"], _content.Events);
    }

    // ---- Bulk requests ----

    private BulkRequest StartBulkRequest(bool abortOnFailure, params string[] paths)
    {
        var bulk = BulkRequest.CreateOrGetRequest("toys", paths);
        bulk.AbortOnChildRequestFailed = abortOnFailure;
        _content.RecordEvents(bulk, "all");
        bulk.OnChildRequestSucceeded += child => _content.Events.Add(child.RelativePath);
        bulk.StartDownload();
        return bulk;
    }

    [Fact]
    public void Bulk_request_in_the_only_slot_can_load_files_that_are_also_queued()
    {
        _downloader.SetMaxConcurrentRequests(1);
        BlockResponse("f.txt");
        var first = _content.Start("f.txt");
        var bulk = StartBulkRequest(true, "a.txt", "b.txt", "a.txt", "");
        RequestFactory.CreateRequest("b.txt").StartDownload();
        Assert.Same(bulk, BulkRequest.CreateOrGetRequest("toys", ["b.txt", "a.txt", "a.txt"]));
        Assert.NotSame(bulk, BulkRequest.CreateOrGetRequest("toys", ["b.txt"]));
        _downloader.AbortRequest(first);
        _content.Events.Clear();
        var progress = new List<float>();
        bulk.OnProgressUpdated += request => progress.Add(request.Progress);
        StepUntilIdle();
        Assert.Equal(["a.txt", "b.txt", "all succeeded", "all completed"], _content.Events);
        Assert.True(bulk.IsComplete);
        Assert.Throws<InvalidOperationException>(() => bulk.Enqueue("c.txt"));
        Assert.All(progress, static part => Assert.InRange(part, 0, 1));
    }

    [Theory]
    [InlineData(true, "toys", "b.txt", "", "a.txt")]
    [InlineData(false, "hats", "a.txt", "b.txt")]
    [InlineData(false, "toys", "a.txt")]
    public void Equal_bulk_requests_can_be_in_progress_together(bool areEqual, string tag, params string[] paths)
    {
        BulkRequest first = new("toys", ["a.txt", "b.txt"]), second = new(tag, paths);
        Assert.Equal(areEqual, BulkRequest.Equals(first, second));
        Assert.Equal(areEqual, first.GetHashCode() == second.GetHashCode());
        first.StartDownload();
        second.StartDownload();
        Assert.Equal(2, _downloader.ActiveDownloadRequests.Count);
        StepUntilIdle();
        Assert.Equal((true, true), (first.IsComplete, second.IsComplete));
    }

    [Theory]
    [InlineData(true, "a.txt", "all InvalidResponse", "all completed")]
    [InlineData(false, "a.txt", "c.txt", "all InvalidResponse", "all completed")]
    public void Bulk_request_fails_if_one_of_its_files_does(bool abortOnFailure, params string[] expectedEvents)
    {
        _content.ResponseOverrides["b.txt"] = static (_, _) => HostResponse.NotFound;
        var bulk = StartBulkRequest(abortOnFailure, "a.txt", "b.txt", "no extension", "c.txt");
        StepUntilIdle();
        Assert.Equal(expectedEvents, _content.Events);
        Assert.Equal(("b.txt", false), (bulk.GetFailingRequest()!.RelativePath, bulk.IsComplete));
        // Files can be added after a failure, because the request may be repeated.
        bulk.Enqueue("d.txt");
    }

    [Fact]
    public void Bulk_request_continues_without_a_cancelled_file()
    {
        BlockResponse("a.txt");
        BlockResponse("b.txt");
        var bulk = StartBulkRequest(false, "a.txt", "b.txt");
        Play.Step(3);
        _downloader.AbortRequest(_downloader.GetRequest("a.txt")!);
        Play.Step(3);
        Assert.Equal("b.txt", bulk.ActiveRequest!.RelativePath);
        _downloader.AbortRequest(bulk);
        Assert.Empty(Running);
        Assert.Equal(["all Cancelled", "all completed"], _content.Events);
    }

    [Fact]
    public void Bulk_request_waits_for_a_file_that_is_restarted()
    {
        var request = _content.Start("a.txt");
        _downloader.AbortRequest(request);
        _content.Events.Clear();
        StartBulkRequest(true, "a.txt");
        _downloader.YieldNewRequests();
        request.StartDownload();
        Play.Step(3);
        Assert.Empty(_content.Events);
        _downloader.ResumeYieldedRequests();
        StepUntilIdle();
        Assert.Equal(["a.txt", "all succeeded", "all completed"], _content.Events);
    }

    [Fact]
    public void Coroutine_waits_for_all_files_of_a_bulk_request()
    {
        BlockResponse("b.txt");
        var bulk = StartBulkRequest(true, "a.txt", "b.txt");
        bool hasContinued = false;
        TaskRunner.Start(WaitForRequest());
        Play.StepFor(1);
        Assert.False(hasContinued);
        _downloader.AbortRequest(_downloader.GetRequest("b.txt")!);
        Play.StepUntil(() => hasContinued);

        System.Collections.IEnumerator WaitForRequest()
        {
            yield return bulk;
            hasContinued = true;
        }
    }

    [Fact]
    public void Bulk_request_without_files_succeeds()
    {
        StartBulkRequest(true, "", "");
        Play.Step();
        Assert.Equal(["all succeeded", "all completed"], _content.Events);
    }
}
