// Says what to do when the application doesn't start. It must run where the application's own script can't.
const patience = "vexoPhoneShell" in window && /iPhone|iPad|iPod/.test(navigator.userAgent) ? 5000 : 10000;

setTimeout(() => {
  // The application takes this element away when it starts.
  document
    .getElementById("splash")
    ?.append(
      "Application is still trying to load. Please make sure you are connected to the internet and use a supported browser or device.",
    );
}, patience);
