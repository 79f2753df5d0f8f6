using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>
/// Calling an event, or whoever may listen (<c>done?.Invoke()</c>), is an error: the first listener that fails would keep the others from
/// hearing it, and the teller from going on. What is always there and has one receiver may be called as it is.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class ListenersAreTold : DiagnosticAnalyzer
{
    private static readonly DiagnosticDescriptor s_rule = new("HOUSE01", "Listeners are told", "Guard.Tell it: a listener that fails keeps nobody else from hearing it", "House", DiagnosticSeverity.Warning, isEnabledByDefault: true);

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [s_rule];

    public override void Initialize(AnalysisContext context)
    {
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        context.EnableConcurrentExecution();
        context.RegisterOperationAction(Check, OperationKind.Invocation);
    }

    private static void Check(OperationAnalysisContext context)
    {
        var call = (IInvocationOperation)context.Operation;
        if (call.TargetMethod is { MethodKind: MethodKind.DelegateInvoke, ReturnsVoid: true } && call.Instance is IEventReferenceOperation or IConditionalAccessInstanceOperation)
            context.ReportDiagnostic(Diagnostic.Create(s_rule, call.Syntax.GetLocation()));
    }
}
