using Kestry.Core;
using Kestry.Theatre;
using Kestry.UI;

namespace Kestry.Vellox.Stages;

/// <summary>Notifies the stage when the player leaves it with this button.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class StageExitButtonEffect : KUIButtonEffect
{
    [Authored] private string _destinationFlowKey = "";

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is not Stage stage) return;
        if (_destinationFlowKey.Contains(stage.Name, StringComparison.OrdinalIgnoreCase))
            stage.InvokeStageExit(_destinationFlowKey);
    }
}
