import { isRecord } from '@/common/isRecord';
import { createListeners } from '@/common/listeners';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

export type QualityPreference = 'auto' | 'high' | 'perf';

/** Whether effects are given up: not at all, as soon as a gesture begins, or right now. */
export type QualityPhase = 'none' | 'armed' | 'active';

/** How a drag, pan or zoom went. */
export interface GestureFrames {
  durationMs: number;
  frameCount: number;
  avgFps: number;
}

interface RenderQualitySetting {
  preference: QualityPreference;
  detectedSlow: boolean;
}

const slowFps = 40;
const slowGestures = 3;

function readStored(): RenderQualitySetting {
  const { preference, detectedSlow } = readJsonSetting(settingsKeys.canvasQuality, isRecord, {});
  return {
    preference: preference === 'high' || preference === 'perf' ? preference : 'auto',
    detectedSlow: detectedSlow === true,
  };
}

/** Whether a gesture was long enough to say something about the machine's speed. */
function isTelling({ durationMs, frameCount }: GestureFrames): boolean {
  return durationMs >= 400 && frameCount >= 10;
}

/** Decides when the canvas gives up effects for its frame rate. */
export function createRenderQualityStore() {
  let { preference, detectedSlow } = readStored();
  let gestureActive = false;
  let slowStreak = 0;
  let phase = currentPhase();
  const listeners = createListeners();

  function currentPhase(): QualityPhase {
    const degrades = preference === 'perf' || (preference === 'auto' && detectedSlow);
    if (!degrades) return 'none';
    return gestureActive ? 'active' : 'armed';
  }

  function persist() {
    writeJsonSetting(settingsKeys.canvasQuality, { preference, detectedSlow } satisfies RenderQualitySetting);
  }

  function notify({ always }: { always: boolean }) {
    const next = currentPhase();
    if (next === phase && !always) return;
    phase = next;
    listeners.call();
  }

  return {
    subscribe: listeners.add,
    getSnapshot: () => phase,
    isGestureActive: () => gestureActive,
    getPreference: () => preference,
    isDetectedSlow: () => detectedSlow,

    setGestureActive(isActive: boolean) {
      if (isActive === gestureActive) return;
      gestureActive = isActive;
      notify({ always: false });
    },

    /** Three slow gestures in a row mean a slow machine. Only the user can say otherwise then. */
    observeGesture(sample: GestureFrames) {
      if (detectedSlow || !isTelling(sample)) return;
      slowStreak = sample.avgFps <= slowFps ? slowStreak + 1 : 0;
      if (slowStreak < slowGestures) return;
      detectedSlow = true;
      persist();
      notify({ always: true });
    },

    setPreference(next: QualityPreference) {
      if (next === preference) return;
      preference = next;
      if (next === 'high') {
        detectedSlow = false;
        slowStreak = 0;
      }
      persist();
      notify({ always: true });
    },
  };
}

export const renderQualityStore = createRenderQualityStore();
