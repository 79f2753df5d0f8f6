using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Rules;

/// <summary>
/// Reports members that stand in another order than in the rest of the code: first constants, static fields, fields and
/// constructors, then all others.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class MemberOrderAnalyzer() : ProjectAnalyzer(new(
    "KES0005",
    "Keep the order of members",
    "Move this {0} above the first {1}",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true))
{
    private static readonly string[] s_kinds =
        ["constant", "static field", "field", "constructor", "event, property or method"];

    protected override void Register(AnalysisContext context) => context.RegisterSyntaxNodeAction(
        Check, SyntaxKind.ClassDeclaration, SyntaxKind.StructDeclaration, SyntaxKind.RecordDeclaration,
        SyntaxKind.RecordStructDeclaration);

    private void Check(SyntaxNodeAnalysisContext context)
    {
        int highest = 0;
        foreach (var member in ((TypeDeclarationSyntax)context.Node).Members)
        {
            if (GetRank(member) is not { } rank) continue;
            if (rank < highest)
                context.ReportDiagnostic(CreateDiagnostic(member.GetLocation(), s_kinds[rank], s_kinds[highest]));
            else
                highest = rank;
        }
    }

    /// <summary>Returns the index of the member's kind, or null if the member may stand anywhere.</summary>
    private static int? GetRank(MemberDeclarationSyntax member) => member switch
    {
        FieldDeclarationSyntax when member.Modifiers.Any(SyntaxKind.ConstKeyword) => 0,
        FieldDeclarationSyntax when member.Modifiers.Any(SyntaxKind.StaticKeyword) => 1,
        FieldDeclarationSyntax => 2,
        ConstructorDeclarationSyntax => 3,
        BaseTypeDeclarationSyntax or DelegateDeclarationSyntax => null,
        _ => 4
    };
}
