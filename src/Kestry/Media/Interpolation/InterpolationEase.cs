namespace Kestry.Animations.Interpolation;

/// <summary>How an animation accelerates and slows down.</summary>
/// <remarks>
/// <c>Quad</c> does both. <c>Expo</c> (quadratic) and <c>Cubique</c> (cubic) only accelerate. <c>QuadEaseOut</c> only
/// slows down.
/// </remarks>
public enum InterpolationEaseInOutType { Linear, Quad, Expo, Cubique, QuadEaseOut }
