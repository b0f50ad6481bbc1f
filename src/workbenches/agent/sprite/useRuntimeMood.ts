import { useEffect, useState } from 'react';
import { platformHost } from '@/platform/platformHost';
import { onQelRuntimeInstallSettled } from '../installSignal';
import type { FoxMood } from './fox/records';

const stopped = { phase: 'stopped', isInstalling: false };

function moodOf({ phase, isInstalling }: typeof stopped): FoxMood {
  if (isInstalling || phase === 'starting') return 'waking';
  return phase === 'ready' ? 'ready' : 'asleep';
}

/** Follows the agent's runtime. Without one, the fox sleeps. */
export function useRuntimeMood(): FoxMood {
  const [runtime, setRuntime] = useState(stopped);
  useEffect(() => {
    const agent = platformHost.kind === 'desktop' ? platformHost.qel : undefined;
    if (!agent?.getState) return;
    let isOver = false;
    const ask = async () => {
      const state = await agent.getState?.().catch(() => undefined);
      if (state && !isOver) setRuntime({ phase: state.phase, isInstalling: Boolean(state.installing) });
    };
    void ask();
    const stops = [
      agent.onStateChanged?.(({ phase }) => setRuntime({ phase, isInstalling: false })),
      agent.onRuntimeProgress?.(progress =>
        setRuntime(({ phase }) => ({ phase, isInstalling: Boolean(progress) })),
      ),
      onQelRuntimeInstallSettled(ask),
    ];
    return () => {
      isOver = true;
      for (const stop of stops) stop?.();
    };
  }, []);
  return moodOf(runtime);
}
