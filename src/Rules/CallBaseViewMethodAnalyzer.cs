using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>The flow waits until a screen says that it is open, closed, on top again or covered, which the view's own steps do: one that leaves them out would have all buttons sleep for good.</summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class CallBaseViewMethodAnalyzer() : ProjectAnalyzer(new("KES0003", "Call the base method of a view", "Call base.{0}(): without it FlowManager waits forever and no other view opens", "Project", DiagnosticSeverity.Warning, isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) => context.RegisterOperationBlockAction(Check);

    private void Check(OperationBlockAnalysisContext context)
    {
        if (context.OwningSymbol is not IMethodSymbol { Name: "OnViewOpened" or "OnViewClosed" or "OnFocusGain" or "OnFocusLost", OverriddenMethod: { } above } step || !IsView(step.ContainingType)) return;
        if (!context.OperationBlocks.Any(block => block.DescendantsAndSelf().OfType<IInvocationOperation>().Any(call => SymbolEqualityComparer.Default.Equals(call.TargetMethod, above))))
            context.ReportDiagnostic(CreateDiagnostic(step.Locations[0], step.Name));
    }

    private static bool IsView(INamedTypeSymbol? type) => type is not null && (type is { Name: "View", ContainingNamespace.Name: "Flow" } || IsView(type.BaseType));
}
