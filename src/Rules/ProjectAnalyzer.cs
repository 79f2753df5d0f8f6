using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Rules;

/// <summary>What the compiler watches over in this house, and what it says to whoever forgets it.</summary>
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

    /// <param name="names">For the message.</param>
    protected Diagnostic CreateDiagnostic(Location place, params object[] names) => Diagnostic.Create(SupportedDiagnostics[0], place, names);
}
