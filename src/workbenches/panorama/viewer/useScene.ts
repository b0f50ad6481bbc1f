/*
 * Ties the life of an asynchronously opened scene to a React effect, and returns its controller or
 * an error text together with the key it belongs to.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import type { createLog } from '@/common/log';

const failedText = '全景场景初始化失败';

interface SceneState<Controller> {
  key: string;
  controller?: Controller;
  error?: string;
}

/** A scene in an element, built anew when `key` changes. What is finished too late is released at once. */
export function useScene<Controller extends { dispose(): void }>(
  stage: RefObject<HTMLElement | null>,
  key: string,
  open: (element: HTMLElement) => Promise<Controller>,
  fail: { log: ReturnType<typeof createLog>; message: string },
): SceneState<Controller> {
  const [state, setState] = useState<SceneState<Controller>>({ key: '' });
  // Effect events see the latest `open` and `fail` without being dependencies, so passing new
  // functions on each render doesn't rebuild the scene.
  const build = useEffectEvent(open);
  const report = useEffectEvent((error: unknown) => fail.log.error(fail.message, error));
  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    let isCurrent = true;
    let built: Controller | undefined;
    build(element).then(
      controller => {
        if (!isCurrent) return controller.dispose();
        built = controller;
        setState({ key, controller });
      },
      error => {
        if (!isCurrent) return;
        report(error);
        setState({ key, error: failedText });
      },
    );
    return () => {
      isCurrent = false;
      built?.dispose();
    };
  }, [key, stage]);
  // While a new key is loading, the state still holds the old scene, already disposed. Returning
  // the bare key keeps callers from using it.
  return state.key === key ? state : { key };
}
