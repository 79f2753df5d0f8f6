namespace Engine;

/// <summary>The property to which <see cref="Transform.SetVisualOffset"/> adds an offset. Offsets of the rotation are Euler angles in degrees.</summary>
internal enum OffsetKind { Position, Rotation, Scale }
