using System.Reflection;
using Kestry.Extensions;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>
/// Records of plain public members that are saved as JSON texts, by the members' names and in their order. They go along with a device's backup.
/// </summary>
internal static class JsonRecords
{
    private const string Damaged = ".Damaged";

    /// <summary>Null when there is none. One that cannot be read is kept beside, and counts as none.</summary>
    public static T? Load<T>(string key) where T : class, new()
    {
        SaveManager.Instance.AddCloudKey(key, useEncryption: false);
        var text = "";
        UserDataManager.LoadString(key, saved => text = saved);
        if (text.Length == 0) return null;
        if (KestryJson.JSONDecode(text) is Hashtable members) return Read(members, new T());
        Log.Warning($"the record \"{key}\" cannot be read, and begins anew");
        SaveManager.Instance.Save(key + Damaged, text);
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
                bool isSo => members.GetValue(member.Name, isSo),
                var text => members.GetValue(member.Name, text as string)
            });
        return record;
    }

    private static IEnumerable<MemberInfo> Members(Type type) => type.GetMembers(BindingFlags.Public | BindingFlags.Instance).Where(static member => member is FieldInfo or PropertyInfo);
    private static object? Get(MemberInfo member, object record) => member is FieldInfo field ? field.GetValue(record) : ((PropertyInfo)member).GetValue(record);

    private static void Set(MemberInfo member, object record, object? value)
    {
        if (member is FieldInfo field) field.SetValue(record, value);
        else ((PropertyInfo)member).SetValue(record, value);
    }
}
