using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Progression;

/// <summary>Shows one thing of a gift: paint and patterns on a wall, a cupcake as a picture, all else as it is.</summary>
public sealed class ShimmerPayoffRewardVisuals : Component
{
    public enum ERewardIconType { Unknown, Texture, Decor, Furniture, Move, Cupcake }

    /// <summary>How large the longest side of a thing becomes, and how much it is enlarged at most.</summary>
    private const float Size = 125;
    /// <summary>By how much of it a thing is lowered that says where its middle is.</summary>
    private const float CenterShare = -0.6f;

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
        foreach (var container in (SceneObject?[])[_textureRewardContainer, _moveRewardContainer, _cupcakeRewardContainer, _propRewardContainer]) container?.SetActive(false);
        switch (GetIconType())
        {
            case ERewardIconType.Texture: ShowPicture(_textureRewardContainer, _textureRewardImage, GetDefinition()?.Guid); break;
            case ERewardIconType.Move: ShowModel(_moveRewardContainer, GetDefinition()?.PreviewMeshGuid, isFitted: false); break;
            case ERewardIconType.Cupcake when CoreServices.Get<ICupcakeService>() is { } cupcakes: ShowPicture(_cupcakeRewardContainer, _cupcakeRewardImage, cupcakes.GetNextCupcakeIconReference()?.AssetGUID); break;
            case ERewardIconType.Decor or ERewardIconType.Furniture:
                ManageQuantity(item!);
                ShowModel(_propRewardContainer, (item as OrderedItem)?.PreviewMeshGuid, isFitted: true);
                break;
        }
    }

    /// <summary>By the beginning of its id. Moves go by names of their own, and are known by where they belong; all else that has a figure is shown as that, or as the paint that it is.</summary>
    public ERewardIconType GetIconType()
    {
        if (_itemReference is not { ID: { } id }) return ERewardIconType.Unknown;
        if (Begins("T_Pattern") || Begins("Colour")) return ERewardIconType.Texture;
        if (Begins("Decor")) return ERewardIconType.Decor;
        if (Begins("Furniture")) return ERewardIconType.Furniture;
        if (Begins("Cupcake")) return ERewardIconType.Cupcake;
        if (Begins("Move") || _itemReference is OrderedItem { CollectionID: "Move" }) return ERewardIconType.Move;
        if (_itemReference is OrderedItem { PreviewMeshGuid.Length: > 0 }) return ERewardIconType.Decor;
        return GetDefinition()?.Guid is null ? ERewardIconType.Unknown : ERewardIconType.Texture;

        bool Begins(string with) => id.StartsWith(with, StringComparison.Ordinal);
    }

    private VelloxItemDefinition<OrderedItem>? GetDefinition() => CoreServices.Get<IInventoryService>()?.GetDefinition(_itemReference!.ID!) as VelloxItemDefinition<OrderedItem>;

    /// <summary>A badge tells of more than one.</summary>
    public void ManageQuantity(IItem item)
    {
        if (_propAmountBacking != null) _propAmountBacking.SetActive(item.Quantity > 1);
        if (_propAmountText == null) return;
        _propAmountText.Object.SetActive(item.Quantity > 1);
        _propAmountText.Value = item.Quantity.ToString(System.Globalization.CultureInfo.CurrentCulture);
    }

    private void ShowPicture(SceneObject? container, MeshRenderer? image, string? guid)
    {
        container?.SetActive(true);
        if (image != null && guid is { Length: > 0 }) _textureHandle = Content.Load<Texture>(new AssetReference(guid)).WhenLoaded(texture => image.Material!.MainTexture = texture);
    }

    // ---- A thing as it is ----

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

    /// <summary>It becomes as large as all others, and its middle lies where it is looked at.</summary>
    private static void Fit(Transform model)
    {
        var box = Measure(model);
        float length = Math.Max(box.Size.X, Math.Max(box.Size.Y, box.Size.Z)), scale = length > 0 ? Math.Min(Size / length, Size) : 1;
        model.LocalScale = new(scale);
        model.LocalPosition = model.LocalPosition.WithY(scale * (model.FindBelow("Center") is { } center ? center.LocalPosition.Y * CenterShare : -box.Center.Y));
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
