using Kestry.Platforms;

namespace Kestry.Hardware;

/// <summary>Pictures that the user picks. The last one is kept; the next one takes its place.</summary>
public sealed class AndroidPhotoLibrary : IPhotoLibrary
{
    private Texture? _photo;

    public event Action<Texture>? OnImageSelected;

    public void OpenDeviceLibrary()
    {
        if (Phone.Current.PhotoPicker is { } picker) Guard.Raise(picker, OnPhotoSelected);
        else Log.WarnOnce("this device has no gallery: nobody can pick a picture");
    }

    public void SetPhotoGalleryImageMaxQuality(PhotoGalleryImageQuality quality) => Phone.Current.PhotoQuality = quality;
    public Texture? GetLastSelectedPhotoFromLibrary() => _photo;

    /// <summary>On any thread; the picture is there in the next frame.</summary>
    public void OnPhotoSelected(string? data) => FrameLoop.Post(() =>
    {
        if (!string.IsNullOrEmpty(data)) Take(Convert.FromBase64String(data));
        if (_photo is not null) Guard.Raise(OnImageSelected, _photo);
    });

    private void Take(byte[] file)
    {
        var photo = new Texture();
        if (!photo.Decode(file))
        {
            Log.Warning("the photo that was picked is no picture; the last one stays");
            return;
        }
        if (_photo is not null) Objects.Destroy(_photo);
        _photo = photo;
    }
}
