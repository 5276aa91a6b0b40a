// Says what to do when the application doesn't start. Kept to old JavaScript: it must run where the application can't.
const patience = "vexoPhoneShell" in window && /iPhone|iPad|iPod/.test(navigator.userAgent) ? 5000 : 10000;

setTimeout(() => {
  const splash = document.getElementById("splash"); // the application takes it away when it starts
  if (splash)
    splash.append(
      "Application is still trying to load. Please make sure you are connected to the internet and use a supported browser or device.",
    );
}, patience);
