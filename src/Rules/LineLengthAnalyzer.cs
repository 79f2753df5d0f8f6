using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.CSharp.Syntax;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Text;

namespace Rules;

/// <summary>
/// Reports lines that are longer than <c>max_line_length</c> in .editorconfig, because they usually do two things.
/// </summary>
/// <remarks>
/// Texts in quotes don't count. Neither do lines that are not read from left to right, but as rows of a table: elements
/// of a list, attributes and native functions that have a line of their own.
/// </remarks>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class LineLengthAnalyzer() : ProjectAnalyzer(new(
    "KES0004",
    "Write one thought per line",
    "This line has {0} characters without its texts, and {1} are allowed. Give a part of it a name, or return early.",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true))
{
    protected override void Register(AnalysisContext context) => context.RegisterSyntaxTreeAction(Check);

    private void Check(SyntaxTreeAnalysisContext context)
    {
        var options = context.Options.AnalyzerConfigOptionsProvider.GetOptions(context.Tree);
        if (!options.TryGetValue("max_line_length", out var option) || !int.TryParse(option, out int maxLength)) return;
        var root = context.Tree.GetRoot(context.CancellationToken);
        foreach (var line in context.Tree.GetText(context.CancellationToken).Lines)
        {
            if (line.Span.Length <= maxLength) continue;
            int length = line.Span.Length - MeasureTexts(root, line.Span);
            if (length <= maxLength || IsRow(root, line.Span)) continue;
            context.ReportDiagnostic(CreateDiagnostic(Location.Create(context.Tree, line.Span), length, maxLength));
        }
    }

    private static int MeasureTexts(SyntaxNode root, TextSpan line)
    {
        int length = 0;
        foreach (var token in root.DescendantTokens(line))
            if (IsText(token) && token.Span.Intersection(line) is { } part) length += part.Length;
        return length;
    }

    private static bool IsText(SyntaxToken token) => token.Kind() is
        SyntaxKind.StringLiteralToken or SyntaxKind.Utf8StringLiteralToken or SyntaxKind.InterpolatedStringTextToken
        or SyntaxKind.SingleLineRawStringLiteralToken or SyntaxKind.MultiLineRawStringLiteralToken
        or SyntaxKind.Utf8SingleLineRawStringLiteralToken or SyntaxKind.Utf8MultiLineRawStringLiteralToken;

    private static bool IsRow(SyntaxNode root, TextSpan line)
    {
        var tokens = root.DescendantTokens(line).Where(token => token.Span.IntersectsWith(line)).ToArray();
        if (tokens.Length == 0) return false;
        var code = TextSpan.FromBounds(tokens[0].SpanStart, tokens[tokens.Length - 1].Span.End);
        return tokens[0].Parent!.AncestorsAndSelf().Any(node => code.Contains(node.Span) && IsRow(node));
    }

    private static bool IsRow(SyntaxNode node) => node switch
    {
        AttributeListSyntax or CollectionElementSyntax => true,
        ExpressionSyntax { Parent: InitializerExpressionSyntax } => true,
        MethodDeclarationSyntax { Body: null, ExpressionBody: null } method => method.AttributeLists.Count > 0,
        _ => false
    };
}
