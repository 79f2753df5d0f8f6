namespace Kestry.TouchInput;

/// <summary>Who is offered a new finger first, wherever it stands, unless a screen covers it. Among equals, what is nearer to the child comes before what lies behind it.</summary>
public enum TouchPriority
{
    /// <summary>Nothing else may have the finger: buttons with a direction, a question that has to be answered.</summary>
    Critical,
    Interface1, Interface2, Interface3,
    /// <summary>What is being furnished with: the brush.</summary>
    Interface4,
    /// <summary>Answers to a question.</summary>
    Interface5,
    /// <summary>Sliders and switches in the world, and what keeps touches from the things behind it.</summary>
    Interface6,
    /// <summary>Friends, things to carry, people to talk to.</summary>
    High,
    /// <summary>Seats.</summary>
    High2,
    /// <summary>Lines that are traced.</summary>
    Medium,
    /// <summary>What can be painted. From here on it is also asked about fingers that have stayed too long on a thing.</summary>
    Low,
    Low2,
    /// <summary>The ground, to which the friend walks, and whatever does not say more, also a button in the world.</summary>
    Lowest
}
