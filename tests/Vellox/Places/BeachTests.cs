using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

public sealed class BeachTests
{
    // Metres from the middle of the campfire to a friend; the circle of logs is farther away.
    private const float MinDistance = 1.8f;

    /// <summary>
    /// Children imitate what their friends do. So friends stay away from the fire, no matter whether it is tapped or a
    /// held finger leads them there.
    /// </summary>
    [Theory, InlineData(0, 0.3f, false), InlineData(0, -0.9f, false), InlineData(-1.2f, 0, false), InlineData(0, 0.3f, true)]
    public void Character_keeps_away_from_the_campfire(float x, float height, bool isHeld)
    {
        using var play = new Play();
        play.StartIn("Beach", "Tansy");
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
        tansy.Get<Navigator>()!.Warp(new(12.4f, 0, -15));
        play.StepFor(2);
        var (start, fire) = (tansy.Transform.Position, Objects.Find("Campfire(Clone)")!.Transform);
        if (!isHeld) play.Hand.Tap(Camera.Main!.WorldToScreen(fire.Position + new Vector3(x, height, 0)).XY());
        for (int frame = 0; frame < 360; frame++)
        {
            if (isHeld) play.Hand.Press(Camera.Main!.WorldToScreen(fire.Position + new Vector3(x, height, 0)).XY());
            else play.Step();
            Assert.InRange(Vector3.Distance(tansy.Transform.Position, fire.Position), MinDistance, 6);
        }
        Assert.InRange(Vector3.Distance(tansy.Transform.Position, start), 0.5f, 6);
    }

    /// <summary>Objects become transparent while they hide the player's character.</summary>
    [Fact]
    public void Big_shell_is_visible_before_and_while_the_character_listens_to_it()
    {
        using var play = new Play();
        play.StartIn("Beach", "Tansy");
        play.RemoveStrollers();
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
        tansy.Get<Navigator>()!.Warp(new(-9, 0, 3));
        play.StepFor(2);
        var shell = Objects.Find("ShellPost(Clone)")!;
        var center = shell.Transform.Position + new Vector3(0, 1.2f, 0);
        Assert.Same(shell, FindTouched());
        play.Hand.Tap(Camera.Main!.WorldToScreen(center).XY());
        play.StepFor(5);
        Assert.InRange(Vector3.Distance(tansy.Transform.Position, shell.Transform.Position), 0, 1.1f);
        Assert.Same(shell, FindTouched());

        SceneObject? FindTouched() => TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(center).XY());
    }

    /// <summary>Otherwise, children would learn that it is fun to touch a fire or a beehive.</summary>
    [Theory, InlineData("Beach", "Campfire"), InlineData("Garden", "Hive"), InlineData("SaltmereBay", "Hive")]
    public void Fire_and_beehives_contain_no_shimmers(string location, string name)
    {
        using var play = new Play();
        play.StartIn(location);
        Assert.NotNull(Objects.Find(name + "1"));
        var props = PropTags.TappablePropShimmer.List;
        Assert.DoesNotContain(props, prop => prop.Name.StartsWith(name, StringComparison.Ordinal));
        Assert.NotEmpty(props);
    }
}
