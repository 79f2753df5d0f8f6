using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Rules;

/// <summary>Base class of the analyzers that check the rules of this project while it is compiled.</summary>
public abstract class ProjectAnalyzer(DiagnosticDescriptor rule) : DiagnosticAnalyzer
{
    public sealed override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [rule];

    public sealed override void Initialize(AnalysisContext context)
    {
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        context.EnableConcurrentExecution();
        Register(context);
    }

    protected abstract void Register(AnalysisContext context);

    /// <param name="arguments">Values for the placeholders of the message.</param>
    protected Diagnostic CreateDiagnostic(Location location, params object[] arguments) =>
        Diagnostic.Create(SupportedDiagnostics[0], location, arguments);
}
