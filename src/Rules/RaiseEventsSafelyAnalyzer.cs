using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>
/// Calling an event, or whoever may listen (<c>done?.Invoke()</c>), is an error: the first listener that fails would keep the others from
/// hearing it, and the teller from going on. What is always there and has one receiver may be called as it is.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class RaiseEventsSafelyAnalyzer() : ProjectAnalyzer(new("KES0001", "Raise events with Guard.Raise", "Raise events with Guard.Raise: an exception in one handler then does not stop the others", "Project", DiagnosticSeverity.Warning, isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) => context.RegisterOperationAction(Check, OperationKind.Invocation);

    private void Check(OperationAnalysisContext context)
    {
        var call = (IInvocationOperation)context.Operation;
        if (call.TargetMethod is { MethodKind: MethodKind.DelegateInvoke, ReturnsVoid: true } && call.Instance is IEventReferenceOperation or IConditionalAccessInstanceOperation)
            context.ReportDiagnostic(CreateDiagnostic(call.Syntax.GetLocation()));
    }
}
