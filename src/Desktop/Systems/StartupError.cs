using System.Globalization;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Tells parents why the program can't start and what they can do, even if there is no window yet.</summary>
/// <remarks>The messages are part of the code and not of the content, because the error may be that the content is missing.</remarks>
internal static unsafe class StartupError
{
    public static readonly Dictionary<string, string> UnpackFirst = new()
    {
        ["en"] = "Please unzip the whole folder first, then start {0} from there.",
        ["de"] = "Bitte entpacken Sie zuerst den ganzen Ordner und starten Sie {0} dann dort.",
        ["fr"] = "Veuillez d’abord décompresser tout le dossier, puis y lancer {0}.",
        ["es"] = "Primero descomprima toda la carpeta y luego inicie {0} desde ella.",
        ["pt"] = "Primeiro descompacte a pasta inteira e depois abra o {0} a partir dela.",
        ["ja"] = "まずフォルダー全体を展開してから、その中の{0}を起動してください。"
    };
    public static readonly Dictionary<string, string> OldDriver = new()
    {
        ["en"] = "This computer’s graphics driver is too old for {0}. Installing the computer’s updates may fix this.",
        ["de"] = "Der Grafiktreiber dieses Computers ist zu alt für {0}. Vielleicht hilft es, die Updates des Computers zu installieren.",
        ["fr"] = "Le pilote graphique de cet ordinateur est trop ancien pour {0}. Installer les mises à jour de l’ordinateur peut résoudre le problème.",
        ["es"] = "El controlador gráfico de este equipo es demasiado antiguo para {0}. Instalar las actualizaciones del equipo puede solucionarlo.",
        ["pt"] = "O driver de vídeo deste computador é antigo demais para o {0}. Instalar as atualizações do computador pode resolver o problema.",
        ["ja"] = "このコンピューターのグラフィックドライバーが古いため、{0}を起動できません。コンピューターの更新プログラムをインストールすると、解決することがあります。"
    };

    /// <summary>Shows a message in a dialog of the system, and ends the program when the dialog is closed.</summary>
    public static void ShowAndExit(Dictionary<string, string> texts)
    {
        var text = string.Format(texts.GetValueOrDefault(CultureInfo.CurrentUICulture.TwoLetterISOLanguageName, texts["en"]), App.ProductName);
        Console.Error.WriteLine(text);
        SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, App.ProductName, text, null);
        Environment.Exit(1);
    }
}
