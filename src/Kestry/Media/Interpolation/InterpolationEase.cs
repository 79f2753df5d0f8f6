namespace Kestry.Animations.Interpolation;

/// <summary>How a movement speeds up and slows down.</summary>
public enum InterpolationEaseInOutType { Linear, Quad, Expo, Cubique, QuadEaseOut }
