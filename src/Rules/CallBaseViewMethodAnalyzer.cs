using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>
/// Reports a view that overrides a method such as OnViewOpened without calling the base method. Only the base method
/// notifies FlowManager that the view is now open, closed, in focus or covered. Without it, FlowManager waits forever
/// and all buttons stay disabled.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class CallBaseViewMethodAnalyzer() : ProjectAnalyzer(new(
    "KES0003",
    "Call the base method of a view",
    "Call base.{0}() in this method, because without it FlowManager waits forever and no other view opens",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) => context.RegisterOperationBlockAction(Check);

    private void Check(OperationBlockAnalysisContext context)
    {
        if (context.OwningSymbol is not IMethodSymbol { OverriddenMethod: { } baseMethod } method) return;
        if (method.Name is not ("OnViewOpened" or "OnViewClosed" or "OnFocusGain" or "OnFocusLost")) return;
        if (!IsView(method.ContainingType)) return;
        var operations = context.OperationBlocks.SelectMany(static block => block.DescendantsAndSelf());
        var called = operations.OfType<IInvocationOperation>().Select(static call => call.TargetMethod);
        if (!called.Any(target => SymbolEqualityComparer.Default.Equals(target, baseMethod)))
            context.ReportDiagnostic(CreateDiagnostic(method.Locations[0], method.Name));
    }

    private static bool IsView(INamedTypeSymbol? type) =>
        type is not null && (type is { Name: "View", ContainingNamespace.Name: "Flow" } || IsView(type.BaseType));
}
