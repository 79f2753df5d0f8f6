new Desktop.DesktopApp(args).Run();
