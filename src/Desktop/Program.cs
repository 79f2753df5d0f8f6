using System.Globalization;

// Stored numbers, signatures and keys depend on it.
CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
