using Kestry.Proxies;

namespace Kestry.Vellox.Tests.Saves;

public sealed class RestingPropsTests
{
    [Fact]
    public void Untouched_props_are_not_saved_again()
    {
        using var play = new Play();
        var first = Visit();
        Assert.NotEmpty(first);
        Assert.Equal(first, Visit());

        Dictionary<string, string> Visit()
        {
            play.StartIn("Beach");
            play.StepFor(8);
            play.Restart();
            return ObjectProxyData.GetFiles().ToDictionary(
                static file => file,
                static file => Convert.ToHexString(File.ReadAllBytes(file)));
        }
    }
}
