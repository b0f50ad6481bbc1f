import type { Application } from '../application';
import type { Channels } from '../channels';
import { isPackaged } from '../folders';
import { mainLog } from '../mainLog';
import type { HostServices } from '../services';
import { gpuRelaunch } from '../update/releases';
import { logBootEnvironment, scanCrashDumps } from './bootEnvironment';
import { watchRendererBoot } from './bootWatchdog';
import { createBreadcrumbs } from './breadcrumbs';
import { createCanvasContext } from './canvasContext';
import { createCrashMarkerStore } from './crashMarkerStore';
import { createCrashRecorder } from './crashRecorder';
import { sendHostHeartbeat } from './heartbeat';
import { buildDiagnostic } from './mainDiagnostic';
import { createMemorySamples } from './processMemory';
import type { WatchedWindow } from './records';
import { watchRendererProcess } from './rendererRecovery';
import { registerTelemetryHandlers } from './telemetryHandlers';

/** Looking at the machine waits until the window has had its turn. */
const surveyAfterMs = 2000;
const sampleEveryMs = 30_000;
const firstHeartbeatMs = 15_000;
const heartbeatEveryMs = 1_800_000;

/** Only an installed studio has a launcher to start it again, and that is tried once. The others reload their page. */
function findRelaunch(application: Application): (() => void) | undefined {
  if (!isPackaged || process.argv.includes(gpuRelaunch.argument)) return undefined;
  return () => {
    process.exitCode = gpuRelaunch.exitCode;
    application.quit();
  };
}

/** Watches over the window, if there is one, for as long as the host runs. */
export function startDiagnostics(
  channels: Channels,
  services: HostServices,
  application: Application,
  window: WatchedWindow | undefined,
): void {
  let isSessionEnding = false;
  application.onSignal(async () => {
    isSessionEnding = true;
    if (process.platform === 'win32')
      mainLog('info', 'session-end', 'Windows 会话结束(signal)，后续进程退出不计崩溃');
  });

  const store = createCrashMarkerStore(() => services.paths.userData);
  const memory = createMemorySamples(window);
  const sources = {
    memory,
    breadcrumbs: createBreadcrumbs(),
    canvasContext: createCanvasContext(),
    lastGpu: () => window?.lastGpu(),
  };
  const recorder = createCrashRecorder({
    store,
    buildDiagnostic: extra => buildDiagnostic(sources, extra),
    recordProcessSnapshot: memory.recordProcessSnapshot,
    isEnding: () => isSessionEnding || application.isClosing(),
  });
  registerTelemetryHandlers(channels, {
    store,
    sources,
    readGpu: async () => window?.readGpu().catch(() => undefined),
    gpuCrashes: recorder.gpuCrashes,
  });

  if (window) {
    window.events.on('childGone', recorder.noteChildGone);
    watchRendererProcess(window, recorder, findRelaunch(application));
    const watchdog = watchRendererBoot(window, recorder.mark);
    channels.onMessage(member =>
      member === 'notifyRendererAlive' ? watchdog.onAlive() : watchdog.onMessage(),
    );
  }

  setTimeout(() => {
    void logBootEnvironment(services.version, window);
    if (window) scanCrashDumps(window.crashDumpFolder);
    void memory.sample();
  }, surveyAfterMs).unref();
  setInterval(memory.sample, sampleEveryMs).unref();
  const beat = () => {
    if (!sources.canvasContext.isTelemetryOff()) void sendHostHeartbeat(services, memory, window);
  };
  setTimeout(beat, firstHeartbeatMs).unref();
  setInterval(beat, heartbeatEveryMs).unref();
}
