using System;
using System.Collections.Generic;
using System.IO;
using System.Linq;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Diagnostics;
using Uses = System.Collections.Concurrent.ConcurrentDictionary<
    (string From, string To),
    System.Collections.Concurrent.ConcurrentBag<(Microsoft.CodeAnalysis.Location Location, string Type)>>;

namespace Rules;

/// <summary>Reports folders of a project that depend on each other in a circle.</summary>
/// <remarks>
/// Only the folders directly in the project count. A folder depends on another one if its code uses a type from there.
/// </remarks>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class FolderCycleAnalyzer() : ProjectAnalyzer(new(
    "KES0006",
    "Don't create circular dependencies between folders",
    "{0} uses {1} from {2}, but {2} already depends on {0}: {3}",
    "Project",
    DiagnosticSeverity.Warning,
    isEnabledByDefault: true,
    customTags: WellKnownDiagnosticTags.CompilationEnd))
{
    protected override void Register(AnalysisContext context) => context.RegisterCompilationStartAction(start =>
    {
        var options = start.Options.AnalyzerConfigOptionsProvider.GlobalOptions;
        if (!options.TryGetValue("build_property.ProjectDir", out var project)) return;
        var uses = new Uses();
        start.RegisterSyntaxNodeAction(
            node => Collect(node, project, uses), SyntaxKind.IdentifierName, SyntaxKind.GenericName);
        start.RegisterCompilationEndAction(end => Report(end, uses));
    });

    private static void Collect(SyntaxNodeAnalysisContext context, string project, Uses uses)
    {
        if (context.Node.IsPartOfStructuredTrivia()) return;     // a comment may refer to any type
        var symbol = context.SemanticModel.GetSymbolInfo(context.Node, context.CancellationToken).Symbol;
        if ((symbol as INamedTypeSymbol ?? symbol?.ContainingType)?.OriginalDefinition is not { } type) return;
        while (type.ContainingType is { } outer) type = outer;
        var files = type.DeclaringSyntaxReferences;
        if (files.Length == 0) return;
        var from = GetFolder(context.Node.SyntaxTree, project);
        if (files.Any(file => GetFolder(file.SyntaxTree, project) == from)) return;
        var use = (context.Node.GetLocation(), type.Name);
        uses.GetOrAdd((from, GetFolder(files[0].SyntaxTree, project)), static _ => []).Add(use);
    }

    private static string GetFolder(SyntaxTree file, string project)
    {
        if (!file.FilePath.StartsWith(project, StringComparison.Ordinal)) return "";
        int end = file.FilePath.IndexOf(Path.DirectorySeparatorChar, project.Length);
        return end < 0 ? "" : file.FilePath.Substring(project.Length, end - project.Length);
    }

    private void Report(CompilationAnalysisContext context, Uses uses)
    {
        foreach (var pair in uses.OrderBy(static pair => pair.Value.Count))
        {
            var (from, to) = pair.Key;
            if (FindPath(uses.Keys, to, from) is not { } path) continue;
            var (location, type) = pair.Value.OrderBy(DescribeLocation, StringComparer.Ordinal).First();
            var route = string.Join(" -> ", path.Select(Describe));
            context.ReportDiagnostic(CreateDiagnostic(location, Describe(from), type, Describe(to), route));
        }

        static string DescribeLocation((Location Location, string Type) use) => use.Location.GetLineSpan().ToString();
    }

    private static string Describe(string folder) => folder == "" ? "the project's folder" : folder;

    private static List<string>? FindPath(ICollection<(string From, string To)> uses, string from, string to)
    {
        var previous = new Dictionary<string, string> { [from] = from };
        var open = new Queue<string>([from]);
        while (open.Count > 0 && !previous.ContainsKey(to))
        {
            var folder = open.Dequeue();
            foreach (var (_, next) in uses.Where(use => use.From == folder && !previous.ContainsKey(use.To)))
            {
                previous[next] = folder;
                open.Enqueue(next);
            }
        }
        if (!previous.ContainsKey(to)) return null;
        var path = new List<string> { to };
        while (path[0] != from) path.Insert(0, previous[path[0]]);
        return path;
    }
}
