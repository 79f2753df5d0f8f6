using System.ComponentModel;
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;
using Kestry.Core;
using Kestry.Platforms;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Tells parents why the program can't start and what they can do, even if there is no window yet.</summary>
/// <remarks>
/// The messages are part of the code and not of the content, because the error may be that the content is missing.
/// </remarks>
internal static partial class StartupError
{
    public static readonly Dictionary<string, string> UnpackFirst = new()
    {
        ["en"] = "Please unzip or copy the whole folder first, then start {0} from there.",
        ["de"] = "Bitte entpacken oder kopieren Sie zuerst den ganzen Ordner und starten Sie {0} dann dort.",
        ["fr"] = "Veuillez d’abord décompresser ou copier tout le dossier, puis y lancer {0}.",
        ["es"] = "Primero descomprima o copie toda la carpeta y luego inicie {0} desde ella.",
        ["pt"] = "Primeiro descompacte ou copie a pasta inteira e depois abra o {0} a partir dela.",
        ["ja"] = "まずフォルダー全体を展開またはコピーしてから、その中の{0}を起動してください。"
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
    public static readonly Dictionary<string, string> OldSystem = new()
    {
        ["en"] = "This computer’s operating system is too old for {0}, or parts of it are missing. Installing the computer’s updates may fix this.",
        ["de"] = "Das Betriebssystem dieses Computers ist zu alt für {0} oder unvollständig. Vielleicht hilft es, die Updates des Computers zu installieren.",
        ["fr"] = "Le système d’exploitation de cet ordinateur est trop ancien pour {0} ou incomplet. Installer les mises à jour de l’ordinateur peut résoudre le problème.",
        ["es"] = "El sistema operativo de este equipo es demasiado antiguo para {0} o está incompleto. Instalar las actualizaciones del equipo puede solucionarlo.",
        ["pt"] = "O sistema operacional deste computador é antigo demais para o {0} ou está incompleto. Instalar as atualizações do computador pode resolver o problema.",
        ["ja"] = "このコンピューターのOSが古いか、必要なファイルが不足しているため、{0}を起動できません。コンピューターの更新プログラムをインストールすると、解決することがあります。"
    };
    public static readonly Dictionary<string, string> NotResponding = new()
    {
        ["en"] = "{0} is already running, but isn’t responding. Please wait a minute and try again. If that doesn’t help, restart the computer.",
        ["de"] = "{0} läuft bereits, reagiert aber nicht. Bitte versuchen Sie es in einer Minute noch einmal. Wenn das nicht hilft, starten Sie den Computer neu.",
        ["fr"] = "{0} est déjà en cours d’exécution, mais ne répond pas. Veuillez réessayer dans une minute. Si le problème persiste, redémarrez l’ordinateur.",
        ["es"] = "{0} ya está abierto, pero no responde. Vuelva a intentarlo dentro de un minuto. Si el problema continúa, reinicie el equipo.",
        ["pt"] = "O {0} já está aberto, mas não responde. Tente novamente em um minuto. Se o problema continuar, reinicie o computador.",
        ["ja"] = "{0}はすでに起動していますが、応答していません。1分ほど待ってから、もう一度起動してください。それでも解決しない場合は、コンピューターを再起動してください。"
    };
    public static readonly Dictionary<string, string> OnOtherComputer = new()
    {
        ["en"] = "{0} is already open with this account on another computer. Please close it there first.",
        ["de"] = "{0} ist mit diesem Benutzerkonto schon auf einem anderen Computer geöffnet. Bitte schließen Sie es zuerst dort.",
        ["fr"] = "{0} est déjà ouvert avec ce compte sur un autre ordinateur. Veuillez d’abord l’y fermer.",
        ["es"] = "{0} ya está abierto con esta cuenta en otro equipo. Ciérrelo primero allí.",
        ["pt"] = "O {0} já está aberto com esta conta em outro computador. Feche-o lá primeiro.",
        ["ja"] = "{0}は、このアカウントで別のコンピューターですでに開いています。先にそちらを終了してください。"
    };
    /// <summary>Only a warning: the program starts nevertheless.</summary>
    public static readonly Dictionary<string, string> NotSaving = new()
    {
        ["en"] = "{0} can’t save any progress. Please check whether your account has permission to change this folder:\n{1}",
        ["de"] = "{0} kann den Spielstand nicht speichern. Bitte prüfen Sie, ob Ihr Benutzerkonto diesen Ordner ändern darf:\n{1}",
        ["fr"] = "{0} ne peut pas sauvegarder la progression. Vérifiez que votre compte est autorisé à modifier ce dossier :\n{1}",
        ["es"] = "{0} no puede guardar el progreso. Compruebe que su cuenta tiene permiso para modificar esta carpeta:\n{1}",
        ["pt"] = "O {0} não consegue salvar o progresso. Verifique se a sua conta tem permissão para alterar esta pasta:\n{1}",
        ["ja"] = "{0}は進行状況を保存できません。お使いのアカウントに、次のフォルダーを変更する権限があるか確認してください。\n{1}"
    };

    /// <summary>Shows a message in a dialog of the system, and ends the program when the dialog is closed.</summary>
    public static void ShowAndExit(Dictionary<string, string> texts)
    {
        Show(texts);
        Environment.Exit(1);
    }

    /// <summary>
    /// Shows a message in the terminal and in a dialog of the system, and waits until the dialog is closed.
    /// </summary>
    public static void Show(Dictionary<string, string> texts) => Show(Translate(texts), Format(texts["en"]));

    /// <summary>Shows <see cref="NotSaving"/> in the window while the app is running, but only once.</summary>
    public static void ShowNotSaving()
    {
        Scribe.Delayed -= ShowNotSaving;
        if (CoreServices.Get<IPlatformService>()?.CreateNativeDialog() is not { } dialog) return;
        (dialog.Title, dialog.Message) = (App.ProductName, Translate(NotSaving));
        dialog.AddButton(new(0, "OK", null));
        dialog.Show();
    }

    private static string Translate(Dictionary<string, string> texts)
    {
        string language = CultureInfo.CurrentUICulture.TwoLetterISOLanguageName;
        return Format(texts.GetValueOrDefault(language, texts["en"]));
    }

    /// <summary>
    /// Shows a text in the terminal and in a dialog of the system, and waits until the dialog is closed.
    /// </summary>
    /// <param name="english">
    /// Shown instead if the dialog can't display the characters of <paramref name="text"/>.
    /// </param>
    public static void Show(string text, string english)
    {
        Console.Error.WriteLine(text);
        if (OperatingSystem.IsWindows())
        {
            _ = MessageBox(0, text, App.ProductName, 0);
            return;
        }
        if (OperatingSystem.IsMacOS())
        {
            Run("osascript", "-e", "on run argv", "-e", "display alert (item 1 of argv)", "-e", "end run", text);
            return;
        }
        if (Run("zenity", "--info", "--no-markup", "--title", App.ProductName, "--text", text)) return;
        if (Run("kdialog", "--title", App.ProductName, "--msgbox", text)) return;
        ShowPlain(text, english);
    }

    private static string Format(string text) => string.Format(text, App.ProductName, App.UserFolder);

    /// <summary>Runs a program that shows a dialog, until it ends.</summary>
    /// <remarks>Returns false if it isn't installed or fails.</remarks>
    private static bool Run(string program, params string[] arguments)
    {
        try
        {
            using var process = Process.Start(program, arguments);
            process.WaitForExit();
            return process.ExitCode is 0 or 1;              // 1: the dialog was closed without a click on its button
        }
        catch (Win32Exception)
        {
            return false;
        }
    }

    /// <summary>
    /// Shows a message in a dialog of the window library. Its fonts may only contain the characters of Latin-1, and it
    /// doesn't wrap lines, so each sentence gets a line of its own.
    /// </summary>
    private static unsafe void ShowPlain(string text, string english)
    {
        text = text.Replace('’', '\'');
        if (text.Any(static character => character > 0xFF)) text = english.Replace('’', '\'');
        text = text.Replace(". ", ".\n");
        try
        {
            SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, App.ProductName, text, null);
        }
        catch (DllNotFoundException)
        {
            // The library is missing, too, so the message is only in the terminal.
        }
    }

    [LibraryImport("user32", EntryPoint = "MessageBoxW", StringMarshalling = StringMarshalling.Utf16)]
    private static partial int MessageBox(nint owner, string text, string title, uint kind);
}
