using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>Steps over many frames, and waits between them, do nothing where they are merely called: whoever forgets to start them, or to give them back, would hear nothing of it.</summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class UnusedCoroutineAnalyzer() : ProjectAnalyzer(new("KES0002", "Run coroutines", "This coroutine is never run: pass it to StartTask or \"yield return\" it", "Project", DiagnosticSeverity.Warning, isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) => context.RegisterOperationAction(Check, OperationKind.ExpressionStatement);

    private void Check(OperationAnalysisContext context)
    {
        if (((IExpressionStatementOperation)context.Operation).Operation is IInvocationOperation call && call.TargetMethod.OriginalDefinition.ReturnType is { SpecialType: SpecialType.System_Collections_IEnumerator } or { Name: "IWait", ContainingNamespace.Name: "Engine" })
            context.ReportDiagnostic(CreateDiagnostic(call.Syntax.GetLocation()));
    }
}
