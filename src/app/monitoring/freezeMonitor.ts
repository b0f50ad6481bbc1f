/*
 * Beats once a second on the main thread and hands each beat to a stall detector, which judges by
 * the time between them. The detector draws on the shared probes for what the page was doing, and
 * its reports go to the stall record. Beats spoilt by a hidden page or a power event are marked,
 * so that they aren't taken for stalls. The state belongs to the page: one run at a time, and one
 * set of browser observers for all runs.
 */
import { recordStall } from '@/canvas/model/stalls/freezeWindow';
import { logToHost } from '@/canvas/model/stalls/logLines';
import { boostMemorySampling, readHeapMb } from '@/canvas/model/stalls/memorySampler';
import { activityProbes, readCanvasDiagnostics } from '@/canvas/model/stalls/probes';
import type { ActivityProbes } from '@/canvas/model/stalls/records';
import { createStallDetector } from '@/canvas/model/stalls/stallDetector';
import { attempt } from '@/common/attempt';
import { hasGraphicsCard } from '@/kit/graphicsCard';
import { platformHost } from '@/platform/platformHost';
import { imageDecodeGate } from '@/storage/media/decoding/decodeGate';
import { observeFrames } from './frameObservations';

const intervalMs = 1000;
const thresholdMs = 500;

const log = (level: 'info' | 'warn', line: string) => logToHost('ui-freeze', level, line);

const pageProbes: ActivityProbes = {
  getRenderedNodes: () => document.querySelectorAll('.react-flow__node').length,
  getDecodeSnapshot: () => ({ active: imageDecodeGate.active(), waiting: imageDecodeGate.waiting() }),
  getVideoSnapshot() {
    const videos = [...document.querySelectorAll('video')];
    return { mounted: videos.length, playing: videos.filter(video => !video.paused).length };
  },
};

/** The page's own guess, until the host has told. */
function watchSoftwareRendering(): () => boolean {
  // Only a definite false counts as software rendering; with any other answer the page starts out
  // assuming a graphics card.
  let isSoftware = attempt(hasGraphicsCard) === false;
  log(
    isSoftware ? 'warn' : 'info',
    `探测启动 swRender=${isSoftware ? 'yes' : 'no(待主进程校正)'} threshold=${thresholdMs}ms`,
  );
  async function askHost() {
    const { softwareRender, gpuCompositing } = await platformHost.shell.getGpuStatus();
    // A host without a window knows nothing about this browser.
    if (gpuCompositing !== 'unknown') isSoftware = softwareRender;
    const verdict = isSoftware ? 'yes(硬件加速失效→主线程承担解码/合成)' : 'no';
    log(isSoftware ? 'warn' : 'info', `GPU 渲染路径 swRender=${verdict} gpu_compositing=${gpuCompositing}`);
  }
  // If the host fails to answer, the page's guess stands.
  if (platformHost.kind !== 'web') askHost().catch(() => {});
  // A function rather than a value, since the host's answer may come after the detector has been
  // made.
  return () => isSoftware;
}

/**
 * Outlives a stop: the next run uses the same observers and the entries they hold.
 */
let observations: ReturnType<typeof observeFrames> | undefined;
let stopRunning: (() => void) | undefined;

/** Watches the main thread for stalls. There is one for the page; answers how to stop it. */
export function UiFreezeMonitor(): () => void {
  // A second call while it runs starts nothing and gets the same stop function, which ends the run
  // for both callers.
  if (stopRunning) return stopRunning;
  observations ??= observeFrames(intervalMs);
  // Fills the shared object first, because its contents are copied into the detector's options
  // just below.
  Object.assign(activityProbes, pageProbes, observations.probes);
  const detector = createStallDetector({
    ...activityProbes,
    intervalMs,
    thresholdMs,
    getSoftwareRender: watchSoftwareRendering(),
    getContext: readCanvasDiagnostics,
    getJsHeapUsedMb: () => readHeapMb()?.used,
    // The browser describes a long frame only after it has ended.
    defer: job => setTimeout(job, 100),
    log: line => log('warn', line),
    isTimeHole: observations.isTimeHole,
    onTimeHole: stallMs =>
      log(
        'info',
        `时间空洞 ${Math.round(stallMs)}ms：其间没有长任务或长帧，渲染进程未在运行(待机/锁屏)，不计卡顿`,
      ),
    onReport: ({ context, ...report }) => recordStall({ ...report, ...context }),
    onHeavyFreeze() {
      attempt(boostMemorySampling);
      platformHost.shell.requestMemSnapshot?.();
    },
  });

  // Set between beats and cleared by the next one, so a power event spoils a single beat.
  let hasPowerGap = false;
  const stopListening = platformHost.shell.onPowerGap?.(kind => {
    hasPowerGap = true;
    log('info', `电源事件 ${kind}：下一拍心跳作废(休眠/锁屏不是主线程阻塞)`);
  });
  let wasHidden = document.hidden;
  const heartbeat = setInterval(() => {
    // The first beat after the page is shown again is still as late as the browser let a hidden page's timer be.
    detector.tick(performance.now(), document.hidden || wasHidden || hasPowerGap);
    // Noted after the tick, so that the next beat still knows the page was hidden at this one.
    wasHidden = document.hidden;
    hasPowerGap = false;
  }, intervalMs);

  stopRunning = () => {
    clearInterval(heartbeat);
    stopListening?.();
    // Cleared so that a later call can start afresh, as when an effect is mounted again.
    stopRunning = undefined;
  };
  return stopRunning;
}
