namespace Kestry.Platforms;

public interface IButton
{
    event Action? Pressed;
    event Action? Released;
}
