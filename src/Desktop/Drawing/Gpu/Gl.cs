using static SDL.SDL3;

namespace Desktop.Drawing;

/// <summary>
/// The functions and constants of OpenGL that the renderer uses, with their usual names, but without "gl" and "GL_".
/// </summary>
/// <remarks>Use this class only while a window is open, because some drivers only know their functions then.</remarks>
internal static unsafe class Gl
{
    public const uint Blend = 0x0BE2, CullFaces = 0x0B44, DepthTest = 0x0B71, ScissorTest = 0x0C11;
    public const uint Back = 0x0405, Front = 0x0404, LessOrEqual = 0x0203;
    public const uint ColorBit = 0x4000, DepthBit = 0x100;
    public const uint Texture2D = 0x0DE1, Slot0 = 0x84C0;
    public const uint WrapX = 0x2802, WrapY = 0x2803, MinFilter = 0x2801, MagFilter = 0x2800, MaxLevel = 0x813D, PackAlignment = 0x0D05, UnpackAlignment = 0x0CF5;
    public const int Repeat = 0x2901, ClampToEdge = 0x812F, Nearest = 0x2600, Linear = 0x2601, NearestMipmapNearest = 0x2700, LinearMipmapLinear = 0x2703;
    public const int Rgba8 = 0x8058, Depth16 = 0x81A5, Depth24 = 0x81A6;
    public const uint Rgba = 0x1908, DepthComponent = 0x1902;
    public const uint Byte = 0x1401, Short = 0x1403, Int = 0x1405, Float = 0x1406;               // all of them unsigned, except Float
    public const uint Framebuffer = 0x8D40, ReadFramebuffer = 0x8CA8, DrawFramebuffer = 0x8CA9, ColorAttachment = 0x8CE0, DepthAttachment = 0x8D00, IsComplete = 0x8CD5;
    public const uint Vertices = 0x8892, Indices = 0x8893, StaticDraw = 0x88E4, DynamicDraw = 0x88E8, Triangles = 4;
    public const uint VertexShader = 0x8B31, FragmentShader = 0x8B30, CompileStatus = 0x8B81, LinkStatus = 0x8B82;
    public const uint Vendor = 0x1F00, Renderer = 0x1F01, Version = 0x1F02;

    // ---- State ----

    public static readonly delegate* unmanaged<uint, void> Enable = (delegate* unmanaged<uint, void>)Find("glEnable");
    public static readonly delegate* unmanaged<uint, void> Disable = (delegate* unmanaged<uint, void>)Find("glDisable");
    public static readonly delegate* unmanaged<uint, void> CullFace = (delegate* unmanaged<uint, void>)Find("glCullFace");
    public static readonly delegate* unmanaged<uint, void> DepthFunc = (delegate* unmanaged<uint, void>)Find("glDepthFunc");
    public static readonly delegate* unmanaged<byte, void> DepthMask = (delegate* unmanaged<byte, void>)Find("glDepthMask");
    public static readonly delegate* unmanaged<byte, byte, byte, byte, void> ColorMask = (delegate* unmanaged<byte, byte, byte, byte, void>)Find("glColorMask");
    public static readonly delegate* unmanaged<uint, uint, uint, uint, void> BlendFuncSeparate = (delegate* unmanaged<uint, uint, uint, uint, void>)Find("glBlendFuncSeparate");
    public static readonly delegate* unmanaged<int, int, int, int, void> Viewport = (delegate* unmanaged<int, int, int, int, void>)Find("glViewport");
    public static readonly delegate* unmanaged<int, int, int, int, void> Scissor = (delegate* unmanaged<int, int, int, int, void>)Find("glScissor");
    public static readonly delegate* unmanaged<float, float, float, float, void> ClearColor = (delegate* unmanaged<float, float, float, float, void>)Find("glClearColor");
    public static readonly delegate* unmanaged<double, void> ClearDepth = (delegate* unmanaged<double, void>)Find("glClearDepth");
    public static readonly delegate* unmanaged<uint, void> Clear = (delegate* unmanaged<uint, void>)Find("glClear");
    public static readonly delegate* unmanaged<void> Flush = (delegate* unmanaged<void>)Find("glFlush");
    public static readonly delegate* unmanaged<uint, nint> GetString = (delegate* unmanaged<uint, nint>)Find("glGetString");

    // ---- Textures ----

    private static readonly delegate* unmanaged<int, uint*, void> s_genTextures = (delegate* unmanaged<int, uint*, void>)Find("glGenTextures");
    private static readonly delegate* unmanaged<int, uint*, void> s_deleteTextures = (delegate* unmanaged<int, uint*, void>)Find("glDeleteTextures");
    public static readonly delegate* unmanaged<uint, void> ActiveTexture = (delegate* unmanaged<uint, void>)Find("glActiveTexture");
    public static readonly delegate* unmanaged<uint, uint, void> BindTexture = (delegate* unmanaged<uint, uint, void>)Find("glBindTexture");
    public static readonly delegate* unmanaged<uint, uint, int, void> TexParameter = (delegate* unmanaged<uint, uint, int, void>)Find("glTexParameteri");
    public static readonly delegate* unmanaged<uint, int, void> PixelStore = (delegate* unmanaged<uint, int, void>)Find("glPixelStorei");
    public static readonly delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> TexImage2D =
        (delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void>)Find("glTexImage2D");
    public static readonly delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> TexSubImage2D =
        (delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void>)Find("glTexSubImage2D");
    public static readonly delegate* unmanaged<uint, int, uint, uint, void*, void> GetTexImage = (delegate* unmanaged<uint, int, uint, uint, void*, void>)Find("glGetTexImage");

    // ---- Framebuffers ----

    private static readonly delegate* unmanaged<int, uint*, void> s_genFramebuffers = (delegate* unmanaged<int, uint*, void>)Find("glGenFramebuffers");
    private static readonly delegate* unmanaged<int, uint*, void> s_deleteFramebuffers = (delegate* unmanaged<int, uint*, void>)Find("glDeleteFramebuffers");
    public static readonly delegate* unmanaged<uint, uint, void> BindFramebuffer = (delegate* unmanaged<uint, uint, void>)Find("glBindFramebuffer");
    public static readonly delegate* unmanaged<uint, uint, uint, uint, int, void> FramebufferTexture2D = (delegate* unmanaged<uint, uint, uint, uint, int, void>)Find("glFramebufferTexture2D");
    public static readonly delegate* unmanaged<uint, uint> CheckFramebufferStatus = (delegate* unmanaged<uint, uint>)Find("glCheckFramebufferStatus");
    public static readonly delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void> BlitFramebuffer =
        (delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void>)Find("glBlitFramebuffer");
    public static readonly delegate* unmanaged<uint, void> DrawBuffer = (delegate* unmanaged<uint, void>)Find("glDrawBuffer");
    public static readonly delegate* unmanaged<uint, void> ReadBuffer = (delegate* unmanaged<uint, void>)Find("glReadBuffer");

    // ---- Meshes ----

    private static readonly delegate* unmanaged<int, uint*, void> s_genBuffers = (delegate* unmanaged<int, uint*, void>)Find("glGenBuffers");
    private static readonly delegate* unmanaged<int, uint*, void> s_deleteBuffers = (delegate* unmanaged<int, uint*, void>)Find("glDeleteBuffers");
    private static readonly delegate* unmanaged<int, uint*, void> s_genVertexArrays = (delegate* unmanaged<int, uint*, void>)Find("glGenVertexArrays");
    private static readonly delegate* unmanaged<int, uint*, void> s_deleteVertexArrays = (delegate* unmanaged<int, uint*, void>)Find("glDeleteVertexArrays");
    public static readonly delegate* unmanaged<uint, uint, void> BindBuffer = (delegate* unmanaged<uint, uint, void>)Find("glBindBuffer");
    public static readonly delegate* unmanaged<uint, nint, void*, uint, void> BufferData = (delegate* unmanaged<uint, nint, void*, uint, void>)Find("glBufferData");
    public static readonly delegate* unmanaged<uint, nint, nint, void*, void> BufferSubData = (delegate* unmanaged<uint, nint, nint, void*, void>)Find("glBufferSubData");
    public static readonly delegate* unmanaged<uint, void> BindVertexArray = (delegate* unmanaged<uint, void>)Find("glBindVertexArray");
    public static readonly delegate* unmanaged<uint, void> EnableVertexAttribArray = (delegate* unmanaged<uint, void>)Find("glEnableVertexAttribArray");
    public static readonly delegate* unmanaged<uint, uint, void> VertexAttribDivisor = (delegate* unmanaged<uint, uint, void>)Find("glVertexAttribDivisor");
    public static readonly delegate* unmanaged<uint, int, uint, byte, int, nint, void> VertexAttribPointer = (delegate* unmanaged<uint, int, uint, byte, int, nint, void>)Find("glVertexAttribPointer");
    public static readonly delegate* unmanaged<uint, int, uint, nint, int, void> DrawElementsInstanced = (delegate* unmanaged<uint, int, uint, nint, int, void>)Find("glDrawElementsInstanced");

    // ---- Shaders ----

    public static readonly delegate* unmanaged<uint, uint> CreateShader = (delegate* unmanaged<uint, uint>)Find("glCreateShader");
    public static readonly delegate* unmanaged<uint, int, byte**, int*, void> ShaderSource = (delegate* unmanaged<uint, int, byte**, int*, void>)Find("glShaderSource");
    public static readonly delegate* unmanaged<uint, void> CompileShader = (delegate* unmanaged<uint, void>)Find("glCompileShader");
    public static readonly delegate* unmanaged<uint, uint, int*, void> GetShader = (delegate* unmanaged<uint, uint, int*, void>)Find("glGetShaderiv");
    public static readonly delegate* unmanaged<uint, int, int*, byte*, void> GetShaderInfoLog = (delegate* unmanaged<uint, int, int*, byte*, void>)Find("glGetShaderInfoLog");
    public static readonly delegate* unmanaged<uint, void> DeleteShader = (delegate* unmanaged<uint, void>)Find("glDeleteShader");
    public static readonly delegate* unmanaged<uint> CreateProgram = (delegate* unmanaged<uint>)Find("glCreateProgram");
    public static readonly delegate* unmanaged<uint, uint, void> AttachShader = (delegate* unmanaged<uint, uint, void>)Find("glAttachShader");
    public static readonly delegate* unmanaged<uint, void> LinkProgram = (delegate* unmanaged<uint, void>)Find("glLinkProgram");
    public static readonly delegate* unmanaged<uint, uint, int*, void> GetProgram = (delegate* unmanaged<uint, uint, int*, void>)Find("glGetProgramiv");
    public static readonly delegate* unmanaged<uint, int, int*, byte*, void> GetProgramInfoLog = (delegate* unmanaged<uint, int, int*, byte*, void>)Find("glGetProgramInfoLog");
    public static readonly delegate* unmanaged<uint, void> DeleteProgram = (delegate* unmanaged<uint, void>)Find("glDeleteProgram");
    public static readonly delegate* unmanaged<uint, void> UseProgram = (delegate* unmanaged<uint, void>)Find("glUseProgram");
    public static readonly delegate* unmanaged<uint, byte*, int> GetUniformLocation = (delegate* unmanaged<uint, byte*, int>)Find("glGetUniformLocation");
    public static readonly delegate* unmanaged<int, int, void> SetInt = (delegate* unmanaged<int, int, void>)Find("glUniform1i");
    public static readonly delegate* unmanaged<int, float, void> SetFloat = (delegate* unmanaged<int, float, void>)Find("glUniform1f");
    public static readonly delegate* unmanaged<int, float, float, void> SetVector2 = (delegate* unmanaged<int, float, float, void>)Find("glUniform2f");
    public static readonly delegate* unmanaged<int, float, float, float, void> SetVector3 = (delegate* unmanaged<int, float, float, float, void>)Find("glUniform3f");
    public static readonly delegate* unmanaged<int, int, Vector4*, void> SetVectors = (delegate* unmanaged<int, int, Vector4*, void>)Find("glUniform4fv");
    public static readonly delegate* unmanaged<int, int, byte, Matrix4x4*, void> SetMatrices = (delegate* unmanaged<int, int, byte, Matrix4x4*, void>)Find("glUniformMatrix4fv");

    // ---- Creating and deleting single resources ----

    public static uint NewTexture() => New(s_genTextures);
    public static uint NewFramebuffer() => New(s_genFramebuffers);
    public static uint NewVertexArray() => New(s_genVertexArrays);

    /// <summary>Creates a buffer and leaves it bound.</summary>
    /// <param name="target">Either <see cref="Vertices"/> or <see cref="Indices"/>.</param>
    public static uint NewBuffer(uint target, void* data, int bytes, bool isDynamic)
    {
        uint id = New(s_genBuffers);
        BindBuffer(target, id);
        BufferData(target, bytes, data, isDynamic ? DynamicDraw : StaticDraw);
        return id;
    }

    public static void DeleteTexture(uint id) => s_deleteTextures(1, &id);
    public static void DeleteFramebuffer(uint id) => s_deleteFramebuffers(1, &id);
    public static void DeleteVertexArray(uint id) => s_deleteVertexArrays(1, &id);
    public static void DeleteBuffer(uint id) => s_deleteBuffers(1, &id);

    private static uint New(delegate* unmanaged<int, uint*, void> create)
    {
        uint id;
        create(1, &id);
        return id;
    }

    private static nint Find(string name) => SDL_GL_GetProcAddress(name);
}
