using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

public sealed class StageCharacterManagerTests
{
    /// <summary>Somebody to play with who has nothing but tags.</summary>
    public sealed class Friend : Component, ICharacter
    {
        public SceneObject? SceneObject => IsMissing(this) ? null : Object;
        public string ID => Name;
        public T? GetCachedComponent<T>() where T : class => Get<T>();
    }

    /// <summary>Has them at once.</summary>
    private sealed class Friends : ICharactersService
    {
        private readonly List<ICharacter> all = [];
        private ICharacter? active;

        public event Action<ICharactersService, ICharacter>? CharacterActivated;
        public event Action<ICharactersService, ICharacter>? CharacterDeactivated;
        public event Action<ICharactersService, ICharacter>? CharacterLoaded;

        public ICharacter? ActiveCharacter
        {
            get => active;
            set
            {
                if (active is not null) CharacterDeactivated?.Invoke(this, active);
                active = value;
                CharacterActivated?.Invoke(this, value!);
            }
        }

        public IReadOnlyCollection<ICharacter> AllCharacters => all;
        public ICharacter? GetCharacter(string id) => all.Find(character => character.ID == id);
        public ICharacterDescriptor? GetDescriptor(string id) => null;
        public ICharacterDescriptor? GetDescriptor(string id, Dictionary<string, object?>? parameters) => null;

        public void Load(string id)
        {
            var made = Objects.New(id).Add<Friend>();
            made.Object.Add<GameObjectTags>();
            all.Add(made);
            CharacterLoaded?.Invoke(this, made);
        }

        public void Load(string id, Dictionary<string, object?>? parameters) => Load(id);

        public void Unload(ICharacter character)
        {
            if (ReferenceEquals(character, active)) active = null;
            all.Remove(character);
            Objects.Destroy(character.SceneObject);
        }

        public void UnloadAll()
        {
            foreach (var character in all.ToArray()) Unload(character);
        }
    }

    [Fact]
    public void The_child_arrives_with_the_friend_played_last_and_others_appear_beside_them()
    {
        using var play = new Play();
        play.Start();
        var friends = new Friends();
        CoreServices.Set<ICharactersService>(friends);
        StageCharacterManager.LastSelectedCharacterId = "Coralie";

        play.Tap("Play");
        play.Arrive("SaltmereBay");
        Assert.Equal("Coralie", friends.ActiveCharacter!.ID);
        Assert.InRange(Vector3.Distance(At("Coralie"), At("TownCenterSpawnPoint")), 0, 0.1f);
        Assert.Equal(-1, Objects.Find("Coralie")!.Transform.Forward.Z, 0.01f);

        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        Assert.Equal(1.5f, Vector3.Distance(At("Brisa"), At("Coralie")), 0.2f);
        Assert.Equal(["Brisa"], Players());
        Assert.True(Objects.Find("SceneryProbe")!.Transform.IsChildOf(Objects.Find("Brisa")!.Transform));

        // The other one stays behind.
        play.Travel("Beach");
        Assert.Equal(["Brisa"], friends.AllCharacters.Select(character => character.ID));
        Assert.InRange(Vector3.Distance(At("Brisa"), At("BeachCenterSpawnPoint")), 0, 0.1f);

        static Vector3 At(string name) => Objects.Find(name)!.Transform.Position;
        static IEnumerable<string> Players() => StageTags.PlayerCharacter.Select(player => player.Name);
    }
}
