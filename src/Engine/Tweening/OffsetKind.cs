namespace Engine;

/// <summary>What an offset is added to, see <see cref="Transform.SetVisualOffset"/>. Offsets of the rotation are Euler angles in degrees.</summary>
internal enum OffsetKind { Position, Rotation, Scale }
