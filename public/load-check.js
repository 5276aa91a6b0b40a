// Says what to do when the application doesn't start. Kept to old JavaScript: it must run where the application can't.
const isOnPhone = "vexoPhoneShell" in window && /iPhone|iPad|iPod/.test(navigator.userAgent);

if (mayStore())
  setTimeout(
    () =>
      explain(
        "Application is still trying to load. Please make sure you are connected to the internet and use a supported browser or device.",
      ),
    isOnPhone ? 5000 : 10000,
  );
else
  explain(
    "Please make sure you are not in Private/Incognito mode, allow data to be stored and your device's storage is not full. 确保您不处于私人/隐身模式，允许存储数据，硬盘驱动器不满。",
  );

/** A browser that is to store nothing fails whoever only looks at its storage. */
function mayStore() {
  try {
    return Boolean(window.localStorage);
  } catch (_error) {
    return false;
  }
}

function explain(text) {
  const splash = document.querySelector("#splash:not([data-loaded])");
  if (splash) splash.append(text);
}
