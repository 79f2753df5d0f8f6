using System.Collections.Specialized;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Hardware;
using Kestry.Platforms;

namespace Kestry.Tests.Platform;

public sealed class PlatformTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Theory, InlineData("4.4.2", "4.4.2"), InlineData("13", null), InlineData("8.1.0", "8.1.0"), InlineData("Tiramisu", null)]
    public void Android_version_is_null_if_the_release_name_is_no_number(string release, string? version)
    {
        Phone.Current.Release = release;
        Assert.Equal(version, new AndroidPlatformService().Version?.ToString());
    }

    [Theory, InlineData(-1, "0"), InlineData(1042, "1042")]
    public void Revision_is_the_version_code_but_never_negative(int code, string revision)
    {
        Phone.Current.VersionCode = code;
        Assert.Equal(revision, new AndroidApplicationService().Revision);
    }

    [Fact]
    public void Dialog_closes_before_the_action_of_its_button_runs()
    {
        var pressed = "";
        var dialog = new AndroidNativeDialog { Title = "Full", Message = "No room", IsCancellable = false };
        dialog.AddButton(new(1, "Later", () => pressed += "later"));
        dialog.AddButton(new(0, "Overwritten", null));
        dialog.AddButton(new(0, "OK", () => pressed += Objects.Find("Dialog") is null ? "ok" : "ok, but the dialog is still open"));
        dialog.AddButton(new(2, null, null));
        dialog.Show();
        _play.Step(2);
        var buttons = Objects.FindActive<Button>()
            .Where(static button => button.Object.InParents<HorizontalLayoutGroup>() != null);
        Assert.Equal(["OK", "Later"], buttons.Select(static button => button.Object.Name));
        Assert.True(Play.PointOf(Objects.Find("OK")!).X < Play.PointOf(Objects.Find("Later")!).X);
        _play.Hand.Tap(new(5, 5));
        _play.Tap("OK");
        _play.Step();
        Assert.Equal("ok", pressed);
        Assert.Null(Objects.FindFirst<DialogPanel>());
    }

    [Fact]
    public void Free_space_dialog_stays_open_until_it_is_confirmed()
    {
        bool isConfirmed = false;
        CoreServices.Set<IPlatformService>(new AndroidPlatformService());
        Assert.True(FlowInitializer.ShowInsufficientFreeSpaceDialog(new FlowSettings(), () => isConfirmed = true));
        _play.Step(2);
        _play.Hand.Tap(new(5, 5));
        _play.Step();
        Assert.False(isConfirmed);
        _play.Tap("OK");
        Assert.True(isConfirmed);
    }

    [Fact]
    public void ClearData_also_deletes_values_saved_while_the_app_quits()
    {
        Preferences.Set("Shimmers", 7);
        _play.Restart();
        App.Quitting += static () => Preferences.Set("Shimmers", 8);
        new AndroidPlatformService().ClearData();
        _play.Step();
        Assert.True(App.HasQuit);
        _play.Restart();
        Assert.False(Preferences.Has("Shimmers"));
    }

    [Fact]
    public void Back_button_raises_no_events_while_disabled()
    {
        var events = "";
        var back = BackButton.Create();
        back.Pressed += () => events += "pressed ";
        back.Released += () => events += "released ";
        _play.Step();
        _play.Hand.PressKey(Key.Escape);
        back.IsEnabled = false;
        _play.Hand.PressKey(Key.Escape);
        back.Press();
        Assert.Equal("pressed released ", events);
    }

    [Fact]
    public void Product_page_URL_contains_the_escaped_parameters()
    {
        string? opened = null;
        App.UrlOpener = address => opened = address.AbsoluteUri;
        new GoogleDistributionService().OpenProductPage("com.kestry.vellox", new NameValueCollection { { "id", "other" }, { "a", "1" }, { "a", "2" }, { "b", "x y&" } });
        Assert.EndsWith("?id=com.kestry.vellox&a=1&a=2&b=x%20y%26", opened);
    }

    [Theory, InlineData("a@b.example", "a@b.example"), InlineData("a@b.example, c@d.example", "a%40b.example,c@d.example"), InlineData("", "")]
    public void Email_URL_escapes_addresses_subject_and_body(string receivers, string expected)
    {
        string? opened = null;
        App.UrlOpener = address => opened = address.AbsoluteUri;
        EmailManager.SendEmail(receivers, "Hello & goodbye?", "1\n2&bcc=all", false, null, null, null, false);
        Assert.Equal($"mailto:{expected}?subject=Hello%20%26%20goodbye%3F&body=1%0A2%26bcc%3Dall", opened);
    }

    [Fact]
    public void HTML_emails_are_converted_to_plain_text()
    {
        string? opened = null;
        App.UrlOpener = address => opened = Uri.UnescapeDataString(address.AbsoluteUri);
        EmailManager.SendEmail("a@b.example", "", "<p class=\"x\">Salt &amp; <b>pepper</b></p>1 &lt; 2<br/>3", false, null, null, null, true);
        Assert.EndsWith("&body=Salt & pepper\n1 < 2\n3", opened);
    }

    [Fact]
    public void Permission_request_raises_one_event_unless_already_granted()
    {
        Phone.Current.DeniedPermissions.Add(PermissionMediaType.Camera);
        var service = new PermissionsService();
        var events = new List<string>();
        service.Updated += permission => events.Add(permission.ID);
        service.Request(service.Microphone);                // already granted: raises no event
        service.Request(new Permission("Permission.Camera"));
        service.Request(service.Camera);
        _play.Step();
        Assert.Equal(["Permission.Camera", "Permission.Camera"], events);
        Assert.False(service.IsAllowed(service.Camera));
        Phone.Current.DeniedPermissions.Clear();
        Assert.True(service.IsAllowed(new Permission("Permission.Camera")));
    }

    [Theory, InlineData(160, 1), InlineData(300, 0), InlineData(326, 2), InlineData(458, 3)]
    public void Density_scale_depends_on_the_pixel_density(float dpi, float scale)
    {
        Display.Main.Dpi = dpi;
        Assert.Equal(scale, new HardwareService().GetDevice<IDisplay>()!.DensityScale);
    }

    [Fact]
    public void Hardware_service_returns_null_for_missing_devices()
    {
        var hardware = new HardwareService { SystemMemorySize = -5 };
        Assert.Equal(0, hardware.SystemMemorySize);
        Assert.True(hardware.GetDevice<IStorage>(0)!.AvailableFreeSpace > 0);
        Assert.Null(hardware.GetDevice<IStorage>(1));
        Assert.Null(hardware.GetDevice<ICamera>(0));
        Assert.Throws<ArgumentOutOfRangeException>(() => hardware.GetDevice<IStorage>(-1));
    }

    [Fact]
    public void Free_space_is_reported_without_write_access()
    {
        _play.ExpectErrors();
        App.UserFolder = Path.Combine(typeof(PlatformTests).Assembly.Location, "below a file");
        Assert.True(new HardwareService().GetDevice<IStorage>()!.AvailableFreeSpace > 0);
    }

    [Fact]
    public void Picked_photo_replaces_the_previous_one()
    {
        var photo = Convert.ToBase64String(new Texture(3, 2).EncodePng());
        var otherPhoto = Convert.ToBase64String(new Texture(5, 4).EncodePng());
        var photos = new Queue<string>([photo, otherPhoto, "", Convert.ToBase64String("no picture"u8)]);
        var library = new HardwareService().GetDevice<IPhotoLibrary>()!;
        library.OpenDeviceLibrary();
        Assert.Single(_play.LogLines, static line => line.Contains("no gallery", StringComparison.Ordinal));
        Phone.Current.PhotoPicker = callback => callback(photos.Dequeue());
        var picked = new List<Texture>();
        library.OnImageSelected += picked.Add;
        while (photos.Count > 0)
        {
            library.OpenDeviceLibrary();
            _play.Step(2);
        }
        Assert.Equal([3, 5, 5, 5], picked.Select(photo => photo.Width));
        Assert.True(picked[0] == null);
        Assert.True(picked[1] != null);
    }
}
