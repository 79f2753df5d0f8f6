using Kestry.Core;
using Kestry.Theatre;
using Kestry.UI;

namespace Kestry.Vellox.Stages;

/// <summary>A button that leads out of a place tells it so.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class StageExitButtonEffect : KUIButtonEffect
{
    [Authored] private string _destinationFlowKey = "";

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is Stage stage && _destinationFlowKey.Contains(stage.Name, StringComparison.OrdinalIgnoreCase)) stage.InvokeStageExit(_destinationFlowKey);
    }
}
