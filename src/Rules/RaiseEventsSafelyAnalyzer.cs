using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>
/// Warns if code calls an event or a nullable delegate directly, as in <c>done?.Invoke()</c>. With such a call, an
/// exception in the first handler would skip the other handlers and the rest of the calling method. A delegate that is
/// never null and has a single receiver can be called directly.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class RaiseEventsSafelyAnalyzer() : ProjectAnalyzer(new(
    "KES0001",
    "Raise events with Guard.Raise",
    "Write Guard.Raise(handlers, arguments) instead of calling the handlers directly, so that an exception in one does not stop the others",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) =>
        context.RegisterOperationAction(Check, OperationKind.Invocation);

    private void Check(OperationAnalysisContext context)
    {
        var call = (IInvocationOperation)context.Operation;
        if (call.TargetMethod is not { MethodKind: MethodKind.DelegateInvoke, ReturnsVoid: true }) return;
        if (call.Instance is IEventReferenceOperation or IConditionalAccessInstanceOperation)
            context.ReportDiagnostic(CreateDiagnostic(call.Syntax.GetLocation()));
    }
}
