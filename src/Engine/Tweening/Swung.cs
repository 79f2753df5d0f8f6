namespace Engine;

/// <summary>What of a thing swings; see <see cref="Transform.Swing"/>. A turn is in degrees.</summary>
internal enum Swung { Position, Rotation, Scale }
