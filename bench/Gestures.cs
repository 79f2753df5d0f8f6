using Kestry.Vellox.Minigames;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Trotlings;

namespace Bench;

/// <summary>
/// Counts how often the character does what a child wants. Children who want opposite things move their fingers almost
/// in the same way, so a rule that helps one of them often harms the other one. "Testing" in src/README.md explains how
/// to compare two versions.
/// </summary>
public static class Gestures
{
    /// <param name="Wish">The gesture with which the child tries to reach a thing, or to get past it.</param>
    /// <param name="Try">Returns whether the character ends up where the child wants it.</param>
    private sealed record Story(string Wish, Func<Child, bool> Try);

    private static readonly Story[] s_entrance =
    [
        new("taps it", static c => c.Tap(c.Thing).Enters()),
        new("taps the ground beside it", static c => c.Tap(c.Beside).StopsAt(c.Beside)),
        new("taps the ground beside it, then it", static c => c.Tap(c.Beside).Tap(c.Thing).Enters()),
        new("taps it, then the ground beside it", static c => c.Tap(c.Thing).Tap(c.Beside).StopsAt(c.Beside)),
        new("leads onto it, and lifts the finger", static c => c.Lead(c.Thing).Lift().Enters()),
        new("leads onto it, and rests there", static c => c.Lead(c.Thing).Rest(5).Enters()),
        new("leads onto it, and sways there", static c => c.Lead(c.Thing).Rest(5, sway: 0.02f).Enters()),
        new("leads onto it, pauses, and leads on", static c => !c.Lead(c.Thing).Rest(0.6f).Lead(c.Beyond).Wait(1).Lift().Enters()),
        new("leads across it, and on", static c => !c.Lead(c.Thing).Lead(c.Beyond).Wait(1).Lift().Enters()),
        new("leads onto it, then turns back", static c => !c.Lead(c.Thing).Lead(c.Beside).Lift().Enters())
    ];

    private static readonly Story[] s_exit =
    [
        .. s_entrance,
        new("leads behind it, and rests there", static c => c.Lead(c.Behind).Rest(5).Enters()),
        new("leads behind it, and lifts the finger", static c => c.Lead(c.Behind).Lift().Enters()),
        new("leads beside the path behind it, and rests there", static c => !c.Lead(c.BesidePath).Rest(5).Lift().Enters()),
        new("leads beside it, and rests there", static c => !c.Lead(c.Beside).Rest(3).Lift().Enters())
    ];

    private static readonly Story[] s_house =
    [
        new("taps it three times", static c => c.Tap(c.Thing).Tap(c.Thing).Tap(c.Thing).StopsInFront()),
        new("rests on it", static c => c.Press(c.Thing, 4).Lift().StopsInFront()),
        new("leads past it to the ground behind", static c => c.Lead(c.Thing).Lead(c.Beyond).Wait(3).StopsAt(c.Beyond)),
        new("taps the ground beside it, then it", static c => c.Tap(c.Beside).Tap(c.Thing).StopsInFront()),
        new("taps it, then the ground beside it", static c => c.Tap(c.Thing).Tap(c.Beside).StopsAt(c.Beside)),
        new("presses it, then leads beside it", static c => c.Press(c.Thing).Lead(c.Beside).Wait(3).StopsAt(c.Beside))
    ];

    private static readonly Story[] s_seat =
    [
        new("taps it", static c => c.Tap(c.Thing).Enters()),
        new("taps the ground beside it", static c => c.Tap(c.Beside).StopsAt(c.Beside)),
        new("sits on it, then presses the ground", static c => c.Tap(c.Thing).Wait(5).Press(c.Beside, 8).Lift().StopsAt(c.Beside)),
        new("taps it while another finger rests", static c => c.Hold(c.Beyond, 0).Rest(1).Tap(c.Thing, finger: 1).Enters()),
        new("leads past it while another finger taps it", static c => c.Lead(c.Beside).Press(c.Thing, 0.1f, finger: 1).Lift(1).Lead(c.Beyond).Wait(3).StopsAt(c.Beyond))
    ];

    private static readonly Story[] s_toy =
    [
        new("taps it, then the ground beside it", static c => c.Tap(c.Thing).Tap(c.Beside).StopsAt(c.Beside)),
        new("presses it, then leads beside it", static c => c.Press(c.Thing).Lead(c.Beside).Wait(3).StopsAt(c.Beside))
    ];

    private static readonly Story[] s_person =
    [
        new("taps it", static c => c.Tap(c.Thing).StopsAt(c.Thing, 2.5f)),
        new("leads past it", static c => c.Lead(c.Thing).Lead(c.Beyond).Wait(3).StopsAt(c.Beyond))
    ];

    /// <summary>
    /// The kinds of things, how to find one, how often each story is tried in each location, and the stories.
    /// </summary>
    /// <remarks>Only the town has a flight show, so the stories about it are tried more often there.</remarks>
    private static readonly (string Thing, Func<Child, bool> Find, int Tries, Story[] Stories)[] s_things =
    [
        ("exit", static child => child.Find<StageHotspot>(), 16, s_exit),
        ("flight show", static child => child.Find<MinigameHotspot>(), 32, s_entrance),
        ("house", static child => child.FindHouse(), 8, s_house),
        ("seat", static child => child.Find<CharacterAnchorHotspotProp>(), 8, s_seat),
        ("toy", static child => child.Find<TouchableProp>(), 8, s_toy),
        ("person", static child => child.Find<NonPlayableTrotling>(), 8, s_person)
    ];

    [Measure]
    public static void Success_rates()
    {
        var child = new Child();
        var counts = new OrderedDictionary<string, (int Successes, int Tries)>();
        foreach (var location in (string[])["SaltmereBay", "Beach", "Garden", "NimbrelHeights"])
        {
            child.Enter(location);
            foreach (var (thing, find, tries, stories) in s_things)
                foreach (var story in stories)
                {
                    var name = $"{thing}: {story.Wish}";
                    var before = counts.GetValueOrDefault(name);
                    var (successes, possible) = Repeat(child, find, story, Measurements.Times(tries));
                    counts[name] = (before.Successes + successes, before.Tries + possible);
                }
        }
        foreach (var (name, (successes, tries)) in counts)
            Measurements.Report(name, successes, $"of {tries}", double.NaN);
    }

    /// <remarks>Each run uses the same places, so that the results of two versions can be compared.</remarks>
    private static (int Successes, int Tries) Repeat(Child child, Func<Child, bool> find, Story story, int maxTries)
    {
        int successes = 0, tries = 0;
        for (int seed = 0; seed < maxTries * 3 && tries < maxTries; seed++)
        {
            child.Begin(seed);
            if (!find(child)) continue;
            bool hasSucceeded = story.Try(child);
            if (!child.IsPossible) continue;
            tries++;
            if (hasSucceeded) successes++;
        }
        return (successes, tries);
    }
}
