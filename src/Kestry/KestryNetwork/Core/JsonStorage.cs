using System.Reflection;
using Kestry.Extensions;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>
/// Saves an object as a JSON string with all of its public fields and properties, in the order of their declaration.
/// The string is also part of the device's backup.
/// </summary>
internal static class JsonStorage
{
    private const string DamagedSuffix = ".Damaged";

    /// <summary>Returns null if nothing was saved, or if the data is unreadable.</summary>
    /// <remarks>Keeps a copy of unreadable data.</remarks>
    public static T? Load<T>(string key) where T : class, new()
    {
        SaveManager.Instance.AddCloudKey(key, useEncryption: false);
        var text = "";
        UserDataManager.LoadString(key, saved => text = saved);
        if (text.Length == 0) return null;
        if (KestryJson.JSONDecode(text) is Hashtable members) return Read(members, new T());
        Log.Warning($"Save data \"{key}\" is unreadable and is reset; a copy is kept under the same key with the suffix .Damaged");
        SaveManager.Instance.Save(key + DamagedSuffix, text);
        return null;
    }

    public static void Save(string key, object record)
    {
        var members = new OrderedTable();
        foreach (var member in Members(record.GetType())) members[member.Name] = Get(member, record);
        UserDataManager.SaveString(key, KestryJson.JSONEncode(members));
    }

    private static T Read<T>(Hashtable members, T record) where T : class
    {
        foreach (var member in Members(typeof(T)))
            Set(member, record, Get(member, record) switch
            {
                int number => members.GetValue(member.Name, number),
                bool flag => members.GetValue(member.Name, flag),
                var text => members.GetValue(member.Name, text as string)
            });
        return record;
    }

    private static IEnumerable<MemberInfo> Members(Type type)
    {
        var members = type.GetMembers(BindingFlags.Public | BindingFlags.Instance);
        return members.Where(static member => member is FieldInfo or PropertyInfo);
    }

    private static object? Get(MemberInfo member, object record) =>
        member is FieldInfo field ? field.GetValue(record) : ((PropertyInfo)member).GetValue(record);

    private static void Set(MemberInfo member, object record, object? value)
    {
        if (member is FieldInfo field) field.SetValue(record, value);
        else ((PropertyInfo)member).SetValue(record, value);
    }
}
