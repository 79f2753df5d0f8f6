namespace Engine;

/// <summary>The property to which <see cref="Transform.SetVisualOffset"/> adds an offset.</summary>
/// <remarks>Offsets of the rotation are Euler angles in degrees.</remarks>
internal enum OffsetKind { Position, Rotation, Scale }
