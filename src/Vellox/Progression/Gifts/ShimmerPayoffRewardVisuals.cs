using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Shows one item of a gift: colours and patterns on a wall, a cupcake as an image, and everything else as a 3D model.
/// </summary>
public sealed class ShimmerPayoffRewardVisuals : Component
{
    public enum ERewardIconType { Unknown, Texture, Decor, Furniture, Move, Cupcake }

    /// <summary>Models are scaled so that their longest side has this length, in UI units.</summary>
    /// <remarks>
    /// This number is also the maximum scale. So a model that is shorter than one unit does not reach this length.
    /// </remarks>
    private const float Size = 125;
    /// <summary>
    /// If a model has a child called "Center", the model is moved vertically by the y position of this child,
    /// multiplied by this factor.
    /// </summary>
    private const float CenterOffsetFactor = -0.6f;

    [Authored] private SceneObject? _cupcakeRewardContainer = null, _moveRewardContainer = null, _propRewardContainer = null, _textureRewardContainer = null;
    [Authored] private SceneObject? _propAmountBacking = null;
    [Authored] private MeshRenderer? _cupcakeRewardImage = null, _textureRewardImage = null;
    [Authored] private TextMesh? _propAmountText = null;

    private IItem? _itemReference;
    private Handle<Texture>? _textureHandle;
    private Handle<SceneObject>? _meshHandle;

    protected override void OnDestroyed()
    {
        _textureHandle?.Release();
        _meshHandle?.Release();
    }

    public void SetVisuals(IItem? item)
    {
        _itemReference = item;
        _textureRewardContainer?.SetActive(false);
        _moveRewardContainer?.SetActive(false);
        _cupcakeRewardContainer?.SetActive(false);
        _propRewardContainer?.SetActive(false);
        switch (GetIconType())
        {
            case ERewardIconType.Texture:
                ShowImage(_textureRewardContainer, _textureRewardImage, GetDefinition()?.Guid);
                break;
            case ERewardIconType.Move:
                ShowModel(_moveRewardContainer, GetDefinition()?.PreviewMeshGuid, isFitted: false);
                break;
            case ERewardIconType.Cupcake when CoreServices.Get<ICupcakeService>() is { } cupcakes:
                _cupcakeRewardImage?.Object.SetActive(false);          // white until its texture is loaded
                var icon = cupcakes.GetNextCupcakeIconReference();
                ShowImage(_cupcakeRewardContainer, _cupcakeRewardImage, icon?.AssetGUID);
                break;
            case ERewardIconType.Decor or ERewardIconType.Furniture:
                ManageQuantity(item!);
                ShowModel(_propRewardContainer, (item as OrderedItem)?.PreviewMeshGuid, isFitted: true);
                break;
        }
    }

    /// <summary>Derives the type from the prefix of the item ID.</summary>
    public ERewardIconType GetIconType()
    {
        if (_itemReference is not { ID: { } id }) return ERewardIconType.Unknown;
        if (HasPrefix("T_Pattern") || HasPrefix("Colour")) return ERewardIconType.Texture;
        if (HasPrefix("Decor")) return ERewardIconType.Decor;
        if (HasPrefix("Furniture")) return ERewardIconType.Furniture;
        if (HasPrefix("Cupcake")) return ERewardIconType.Cupcake;
        // Not all moves have this prefix. The others are recognised by their collection.
        if (HasPrefix("Move") || _itemReference is OrderedItem { CollectionID: "Move" }) return ERewardIconType.Move;
        // An item whose ID has no known prefix counts as decoration if it has a preview mesh, and otherwise as a
        // texture.
        if (_itemReference is OrderedItem { PreviewMeshGuid.Length: > 0 }) return ERewardIconType.Decor;
        return GetDefinition()?.Guid is null ? ERewardIconType.Unknown : ERewardIconType.Texture;

        bool HasPrefix(string prefix) => id.StartsWith(prefix, StringComparison.Ordinal);
    }

    private VelloxItemDefinition<OrderedItem>? GetDefinition() =>
        CoreServices.Get<IInventoryService>()?.GetDefinition(_itemReference!.ID!) as VelloxItemDefinition<OrderedItem>;

    /// <summary>Shows the quantity of the item on a badge. Hides the badge if the quantity is 1.</summary>
    public void ManageQuantity(IItem item)
    {
        if (_propAmountBacking != null) _propAmountBacking.SetActive(item.Quantity > 1);
        if (_propAmountText == null) return;
        _propAmountText.Object.SetActive(item.Quantity > 1);
        _propAmountText.Value = item.Quantity.ToString(System.Globalization.CultureInfo.CurrentCulture);
    }

    private void ShowImage(SceneObject? container, MeshRenderer? image, string? guid)
    {
        container?.SetActive(true);
        if (image == null || guid is not { Length: > 0 }) return;
        _textureHandle = Content.Load<Texture>(new AssetReference(guid)).WhenLoaded(texture =>
        {
            image.Material!.MainTexture = texture;
            image.Object.SetActive(true);
        });
    }

    // ---- Models ----

    private void ShowModel(SceneObject? container, string? guid, bool isFitted)
    {
        container?.SetActive(true);
        if (guid is not { Length: > 0 }) return;
        _meshHandle = new AssetReference(guid).Instantiate(container!.Transform);
        _meshHandle.Completed += handle =>
        {
            if (handle.Result is not { } model)
            {
                Log.Error("Failed to load a prop reward mesh.");
                return;
            }
            foreach (var part in model.AllInChildren<Renderer>(inactive: true)) part.Object.Layer = container.Layer;
            if (isFitted) Fit(model.Transform);
        };
    }

    /// <summary>Scales a model to <see cref="Size"/>, and centres it vertically.</summary>
    private static void Fit(Transform model)
    {
        var box = Measure(model);
        float length = Math.Max(box.Size.X, Math.Max(box.Size.Y, box.Size.Z));
        float scale = length > 0 ? Math.Min(Size / length, Size) : 1;
        model.LocalScale = new(scale);
        float height = model.FindBelow("Center") is { } center
            ? center.LocalPosition.Y * CenterOffsetFactor
            : -box.Center.Y;
        model.LocalPosition = model.LocalPosition.WithY(scale * height);
    }

    private static Box Measure(Transform model)
    {
        Box? whole = null;
        foreach (var renderer in model.Object.AllInChildren<Renderer>(inactive: true))
        {
            if (renderer is not (MeshRenderer or SkinnedRenderer) || renderer.DrawnMesh is not { } mesh) continue;
            var scale = renderer.Transform.LocalScale;
            var box = Box.Between(mesh.Bounds.Min * scale, mesh.Bounds.Max * scale);
            whole = whole?.Including(box) ?? box;
        }
        return whole ?? default;
    }
}
