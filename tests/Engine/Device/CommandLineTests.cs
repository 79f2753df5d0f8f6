namespace Engine.Tests.Device;

public sealed class CommandLineTests
{
    private const string Help = " \"--help\" lists all options.";

    private static CommandLine Parse(string arguments) => new(
        arguments.Split(' ', StringSplitOptions.RemoveEmptyEntries),
        new("--speed 2", "doubles the speed", CommandLineOption.PositiveNumber),
        new("--at 0,-1", "looks there", $"{CommandLineOption.Number},{CommandLineOption.Number}"),
        new("--quiet", "prints nothing"));

    [Theory]
    [InlineData("", 1, 0, 0, false, "")]
    [InlineData("town --speed 0.5 --quiet beach", 0.5, 0, 0, true, "town beach")]
    [InlineData("--at -1,.5 --speed=3 town", 3, -1, 0.5, false, "town")]
    [InlineData("--speed 3 --speed 4", 4, 0, 0, false, "")]
    public void Options_and_words_can_be_mixed(
        string arguments,
        float speed,
        float x,
        float y,
        bool isQuiet,
        string words)
    {
        var commandLine = Parse(arguments);
        Assert.Null(commandLine.Check(""));
        Assert.Equal(
            (speed, isQuiet, words),
            (commandLine.Number("--speed", 1), commandLine.Has("--quiet"), string.Join(' ', commandLine.Words)));
        Assert.Equal([x, y], commandLine.Numbers("--at", "0,0"));
    }

    [Theory, InlineData("4x3"), InlineData("4X3")]
    public void Size_may_be_written_with_a_capital_X(string size)
    {
        var commandLine = new CommandLine(["--size", size], new CommandLineOption("--size 1280x720", "sets the size", "[0-9]+x[0-9]+"));
        Assert.Null(commandLine.Check(""));
        Assert.Equal([4, 3], commandLine.Numbers("--size", "0x0"));
    }

    [Theory]
    [InlineData("--sped 2", "There is no option \"--sped\" (is \"--speed\" meant?).")]
    [InlineData("-quiet", "There is no option \"-quiet\" (is \"--quiet\" meant?).")]
    [InlineData("--speed fast", "\"--speed fast\" is not valid. For example, \"--speed 2\" doubles the speed.")]
    [InlineData("--speed 0.0", "\"--speed 0.0\" is not valid. For example, \"--speed 2\" doubles the speed.")]
    [InlineData("--speed --quiet", "\"--speed\" needs a value. For example, \"--speed 2\" doubles the speed.")]
    [InlineData("--quiet=no", "\"--quiet no\" is not valid. For example, \"--quiet\" prints nothing.")]
    [InlineData("quiet=yes", "\"quiet=yes\" is not valid. Options are written like \"--quiet\".")]
    [InlineData("pace=2", "\"pace=2\" is not valid. Options are written like \"--speed 2\".")]
    public void Mistake_is_explained_with_an_example(string arguments, string expected) =>
        Assert.Equal((expected + Help, 1), Parse(arguments).Check(""));

    [Fact]
    public void Help_lists_all_options() => Assert.Equal(("Usage:\n  --speed 2  doubles the speed\n  --at 0,-1  looks there\n  --quiet    prints nothing", 0), Parse("--help --sped").Check("Usage:"));

    [Fact]
    public void Program_can_have_additional_options()
    {
        var commandLine = Parse("--diary");
        Assert.True(commandLine.Has("--diary"));
        Assert.Null(commandLine.Check(""));
    }
}
