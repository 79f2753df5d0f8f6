namespace Kestry.Animations.Interpolation;

/// <summary>How an animation accelerates and slows down.</summary>
public enum InterpolationEaseInOutType { Linear, Quad, Expo, Cubique, QuadEaseOut }
