using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Settings of the room tutorial: its pointers, and its voiceovers in the order in which they are played.
/// </summary>
public sealed class FtuxDollhouseData : SettingsAsset
{
    /// <summary>A template with the pointers that show the player where to tap or drag.</summary>
    /// <remarks>It is added to the canvas of the room.</remarks>
    [Authored] private AssetReference? _dollhouseFtuxUIContainer = null;
    [Authored] private VoiceoverResource? _voFirstWelcome = null, _voDragTansyPrompt = null, _voTansyComfy = null;
    [Authored] private VoiceoverResource? _voRoomEmpty = null, _voRoomEdit = null;
    [Authored] private VoiceoverResource? _voLastItemWon = null, _voDragProp = null, _voDragPropCongrats = null;
    [Authored] private VoiceoverResource? _voSelectTextureTab = null, _voDescribeTextureTab = null, _voDragTexture = null, _voDragTextureCongrats = null;
    [Authored] private VoiceoverResource? _voCharacterPrompt = null;

    public AssetReference? DollhouseFtuxUIContainer => _dollhouseFtuxUIContainer;
    public VoiceoverResource? VOFirstWelcome => _voFirstWelcome;
    public VoiceoverResource? VODragTansyPrompt => _voDragTansyPrompt;
    public VoiceoverResource? VOTansyComfy => _voTansyComfy;
    public VoiceoverResource? VORoomEmpty => _voRoomEmpty;
    public VoiceoverResource? VORoomEdit => _voRoomEdit;
    public VoiceoverResource? VOLastItemWon => _voLastItemWon;
    public VoiceoverResource? VODragProp => _voDragProp;
    public VoiceoverResource? VODragPropCongrats => _voDragPropCongrats;
    public VoiceoverResource? VOSelectTextureTab => _voSelectTextureTab;
    public VoiceoverResource? VODescribeTextureTab => _voDescribeTextureTab;
    public VoiceoverResource? VODragTexture => _voDragTexture;
    public VoiceoverResource? VODragTextureCongrats => _voDragTextureCongrats;
    public VoiceoverResource? VOCharacterPrompt => _voCharacterPrompt;
}
