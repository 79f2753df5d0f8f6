using System.Buffers.Binary;
using System.Runtime.InteropServices;
using System.Text;

namespace Engine.Tests;

/// <summary>
/// A model file with one triangle, which faces +z and has its right angle at the origin, and one bone that turns.
/// </summary>
internal static class SmallModel
{
    /// <param name="picture">
    /// An image file beside the model, used as its texture. The triangle's first vertex has the colour of the lower
    /// left corner.
    /// </param>
    /// <param name="hasIndices">
    /// If false, the file doesn't say which vertices belong to the triangle, because they are in the right order.
    /// </param>
    public static byte[] Make(bool isSkinned = false, string? picture = null, bool hasIndices = true)
    {
        float[] floats =
        [
            0, 0, 0, 2, 0, 0, 0, 1, 0,                          // positions, counter-clockwise as in all files
            0, 0, 1, 0, 0, 1, 0, 0, 1,                          // normals
            0, 1,                                               // times of the two keyframes, in seconds
            0, 0, 0, 1, 0, 0.70710677f, 0, 0.70710677f,         // no rotation, then a quarter turn from +z to +x
            1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1,     // inverse bind matrix of the bone
            1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0                  // each vertex follows only this bone
        ];
        // Vertices of the triangle, then bones.
        byte[] indices = [0, 0, 1, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0];
        byte[] data = [.. MemoryMarshal.AsBytes(floats.AsSpan()), .. indices];
        int indexOffset = floats.Length * 4;
        var json = $$$"""
            {"asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0, 1]}],
             "nodes": [{"name": "Flag", "mesh": 0{{{(isSkinned ? ", \"skin\": 0" : "")}}}}, {"name": "Pole", "translation": [3, 0, 0]}],
             "meshes": [{"primitives": [{"attributes": {"POSITION": 0, "NORMAL": 1, "TEXCOORD_0": 8{{{(isSkinned ? ", \"JOINTS_0\": 6, \"WEIGHTS_0\": 7" : "")}}}}{{{(hasIndices ? ", \"indices\": 5" : "")}}}, "material": 0}]}],
             "materials": [{"pbrMetallicRoughness": {"baseColorFactor": [0.2158605, 0, 1, 1]{{{(picture is null ? "" : ", \"baseColorTexture\": {\"index\": 0}")}}}}}],
             {{{(picture is null ? "" : $"\"textures\": [{{\"source\": 0}}], \"images\": [{{\"uri\": \"{picture}\"}}],")}}}
             {{{(isSkinned ? "\"skins\": [{\"joints\": [1], \"inverseBindMatrices\": 4}]," : "")}}}
             "animations": [{"name": "Turn", "samplers": [{"input": 2, "output": 3}], "channels": [{"sampler": 0, "target": {"node": 1, "path": "rotation"}}]}],
             "buffers": [{"byteLength": {{{data.Length}}}}],
             "bufferViews": [{"buffer": 0, "byteLength": {{{data.Length}}}}],
             "accessors": [
              {"bufferView": 0, "byteOffset": 0, "componentType": 5126, "count": 3, "type": "VEC3", "min": [0, 0, 0], "max": [2, 1, 0]},
              {"bufferView": 0, "byteOffset": 36, "componentType": 5126, "count": 3, "type": "VEC3"},
              {"bufferView": 0, "byteOffset": 72, "componentType": 5126, "count": 2, "type": "SCALAR", "min": [0], "max": [1]},
              {"bufferView": 0, "byteOffset": 80, "componentType": 5126, "count": 2, "type": "VEC4"},
              {"bufferView": 0, "byteOffset": 112, "componentType": 5126, "count": 1, "type": "MAT4"},
              {"bufferView": 0, "byteOffset": {{{indexOffset}}}, "componentType": 5123, "count": 3, "type": "SCALAR"},
              {"bufferView": 0, "byteOffset": {{{indexOffset + 8}}}, "componentType": 5121, "count": 3, "type": "VEC4"},
              {"bufferView": 0, "byteOffset": 176, "componentType": 5126, "count": 3, "type": "VEC4"},
              {"bufferView": 0, "byteOffset": 88, "componentType": 5126, "count": 3, "type": "VEC2"}]}
            """;
        byte[] text = [.. Encoding.UTF8.GetBytes(json)];
        text = [.. text, .. Enumerable.Repeat((byte)' ', (4 - text.Length % 4) % 4)];
        byte[] file =
        [
            .. Bytes(0x46546C67, 2, (uint)(28 + text.Length + data.Length)),
            .. Bytes((uint)text.Length, 0x4E4F534A), .. text,
            .. Bytes((uint)data.Length, 0x004E4942), .. data
        ];
        return file;

        static byte[] Bytes(params uint[] all)
        {
            var bytes = new byte[all.Length * 4];
            for (int i = 0; i < all.Length; i++) BinaryPrimitives.WriteUInt32LittleEndian(bytes.AsSpan(i * 4), all[i]);
            return bytes;
        }
    }
}
