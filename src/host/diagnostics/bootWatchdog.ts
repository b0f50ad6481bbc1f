import { mainLog } from '../mainLog';
import type { CrashRecorder } from './crashRecorder';
import type { WatchedWindow } from './records';

/** A script that loops for ever keeps its load from finishing, so the load itself has a deadline too. */
const loadDeadlineMs = 20_000;

/** Well under the 15 s of the page's boot guard, whose report would pass for a sign that the studio's script ran. */
const aliveTimeoutFor = (loadMs: number) => Math.min(12_000, 8000 + 2 * loadMs);

/** Waits for the first frame of every document in the window. Answers what to call when the page sends a message. */
export function watchRendererBoot(
  { events, reload }: Pick<WatchedWindow, 'events' | 'reload'>,
  mark: CrashRecorder['mark'],
) {
  const log = (level: 'info' | 'warn' | 'error', line: string) => mainLog(level, 'boot-watchdog', line);
  let hasReloaded = false;
  let hasScriptRun = false;
  let isAlive = false;
  let loadStart = Date.now();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const disarm = () => clearTimeout(timer);

  function arm(timeoutMs: number, loadMs?: number) {
    disarm();
    const markBlank = (reason: string) =>
      mark({ kind: 'blank_screen', reason }, { boot_load_ms: loadMs, boot_alive_timeout_ms: timeoutMs });
    timer = setTimeout(() => {
      if (hasScriptRun) {
        log('error', '页面脚本已执行，但超时仍未画出首帧，疑似 GPU 或软件合成异常');
        markBlank('no_paint');
      } else if (hasReloaded) {
        log('error', '渲染进程重载后仍未上报存活，疑似致命启动错误（bundle 没执行类，非 GPU 合成黑屏）');
        markBlank('boot_timeout');
      } else {
        hasReloaded = true;
        log(
          'warn',
          '渲染进程启动超时未上报存活（renderer-alive），疑似 bundle 未执行/boot 失败，尝试无痕重载自救',
        );
        reload();
      }
    }, timeoutMs);
  }

  arm(loadDeadlineMs);
  events.on('loadStarted', () => {
    loadStart = Date.now();
  });
  events.on('navigated', () => {
    hasScriptRun = false;
    isAlive = false;
    arm(loadDeadlineMs);
  });
  events.on('loaded', () => {
    const loadMs = Math.max(0, Date.now() - loadStart);
    if (isAlive) return log('info', `页面加载耗时 ${loadMs}ms，首帧已先于 load 到达，免检`);
    const timeoutMs = aliveTimeoutFor(loadMs);
    const remark = hasScriptRun ? '（脚本已执行，等待首帧）' : '';
    log('info', `页面加载耗时 ${loadMs}ms，存活超时 ${timeoutMs}ms${remark}`);
    arm(timeoutMs, loadMs);
  });
  // Whether a dead page is loaded again is for the recovery to say.
  events.on('pageGone', disarm);
  events.on('closed', disarm);

  return {
    onMessage() {
      if (!hasScriptRun) log('info', '页面脚本已执行，等待首帧');
      hasScriptRun = true;
    },
    onAlive() {
      hasScriptRun = true;
      isAlive = true;
      disarm();
      log('info', '渲染进程已上报存活（首帧已画）');
    },
  };
}
