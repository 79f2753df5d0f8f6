using Kestry.Platforms;

namespace Kestry.Hardware;

/// <summary>Lets the user pick photos. Only the last one is kept in memory.</summary>
public sealed class AndroidPhotoLibrary : IPhotoLibrary
{
    private Texture? _photo;

    public event Action<Texture>? OnImageSelected;

    public void OpenDeviceLibrary()
    {
        if (Phone.Current.PhotoPicker is { } picker) Guard.Raise(picker, OnPhotoSelected);
        else Log.WarnOnce("This device has no gallery, so no photo can be picked");
    }

    public void SetPhotoGalleryImageMaxQuality(PhotoGalleryImageQuality quality) =>
        Phone.Current.PhotoQuality = quality;
    public Texture? GetLastSelectedPhotoFromLibrary() => _photo;

    /// <summary>Can be called on any thread. The photo is available in the next frame.</summary>
    public void OnPhotoSelected(string? data) => FrameLoop.Post(() =>
    {
        if (!string.IsNullOrEmpty(data)) Decode(Convert.FromBase64String(data));
        if (_photo is not null) Guard.Raise(OnImageSelected, _photo);
    });

    private void Decode(byte[] file)
    {
        var photo = new Texture();
        if (!photo.Decode(file))
        {
            Log.Warning("The picked photo is not a valid image file, the previous one is kept");
            return;
        }
        if (_photo is not null) Objects.Destroy(_photo);
        _photo = photo;
    }
}
