using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Rules;

/// <summary>
/// Reports a coroutine or a wait that is called like a normal method. Such a call has no effect and causes no error, so
/// the mistake would be hard to find.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class UnusedCoroutineAnalyzer() : ProjectAnalyzer(new(
    "KES0002",
    "Run coroutines",
    "Write \"yield return\" before this call or pass it to StartTask, because calling a coroutine does not run it",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) =>
        context.RegisterOperationAction(Check, OperationKind.ExpressionStatement);

    private void Check(OperationAnalysisContext context)
    {
        if (((IExpressionStatementOperation)context.Operation).Operation is not IInvocationOperation call) return;
        bool isCoroutine = call.TargetMethod.OriginalDefinition.ReturnType is
            { SpecialType: SpecialType.System_Collections_IEnumerator }
            or { Name: "IWait", ContainingNamespace.Name: "Engine" };
        if (isCoroutine) context.ReportDiagnostic(CreateDiagnostic(call.Syntax.GetLocation()));
    }
}
