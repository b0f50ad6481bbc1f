// Runs before the studio's own code, and beside it: when that can't be loaded, the user must not sit before an empty
// window. A plain script, so that no fault of the bundle can take it along.
(() => {
  /** @param {string} source @param {string} message */
  function report(source, message) {
    try {
      globalThis.DesktopBridge?.logError({ level: 'error', source, message });
    } catch {
      // Whoever can't be told must not keep the way out from the user.
    }
  }
  const describe = (error, fallback) => String(error?.stack || error || fallback);

  window.addEventListener('error', ({ error, message }) =>
    report('window.onerror', error?.stack || message || 'unknown error'),
  );
  window.addEventListener('unhandledrejection', ({ reason }) =>
    report('unhandledrejection', describe(reason, 'unknown rejection')),
  );

  function offerReload(root) {
    const title = document.createElement('h1');
    title.textContent = '界面加载失败';
    const hint = document.createElement('p');
    hint.textContent = globalThis.DesktopBridge
      ? '应用未能正常启动（脚本未执行）。已记录诊断日志，请联系开发者并提供 userData/logs/renderer.log。'
      : '页面未能正常加载，请刷新重试；多次失败请联系客服。';
    const button = document.createElement('button');
    button.id = 'boot-guard-reload';
    button.textContent = '刷新重试';
    button.addEventListener('click', () => location.reload());
    const screen = document.createElement('main');
    screen.style.cssText =
      'position:fixed;inset:0;display:flex;flex-direction:column;align-items:center;justify-content:center;' +
      'gap:12px;padding:24px;font:14px/1.6 system-ui,sans-serif;text-align:center';
    screen.append(title, hint, button);
    root.replaceChildren(screen);
  }

  // This script stands at the end of the document.
  setTimeout(() => {
    const root = document.getElementById('root');
    if (!root || root.childElementCount > 0) return;
    report('boot-timeout', '界面没有挂载：根元素为空，主脚本可能没有执行，或在求值时出错');
    offerReload(root);
  }, 15_000);
})();
