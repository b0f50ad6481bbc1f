import { type ComponentType, lazy, type ReactNode, Suspense } from 'react';
import { useModalPresence } from '@/kit/overlays/overlayStack';
import { type EditorOverlayState, useOverlays } from './overlayState';

interface OverlayDescription<Props> {
  load(): Promise<ComponentType<Props>>;
  /** What it is handed; nothing while it is closed. One that opens itself from an event always answers an object. */
  props(state: EditorOverlayState): Props | null;
  /** The canvas takes no keys, drops and pastes while it is open, from before its module has loaded. */
  holdsCanvas?: boolean;
  /** Stands in its place while its module loads. */
  Loading?: ComponentType<Props>;
}

export interface HostedOverlay {
  load(): Promise<unknown>;
  holdsCanvas: boolean;
  render(state: EditorOverlayState): ReactNode;
}

/** An editor, tool or dialog above the canvas, whose module loads on first use. */
export function hostedOverlay<Props extends object>({
  load,
  props,
  holdsCanvas = false,
  Loading,
}: OverlayDescription<Props>): HostedOverlay {
  const Loaded = lazy(async () => ({ default: await load() }));
  function render(state: EditorOverlayState) {
    const given = props(state);
    return (
      given && (
        <Suspense fallback={Loading && <Loading {...given} />}>
          <Loaded {...given} />
        </Suspense>
      )
    );
  }
  return { load, holdsCanvas, render };
}

export function OverlayHost({ overlay }: { overlay: HostedOverlay }) {
  const shown = overlay.render(useOverlays());
  useModalPresence(overlay.holdsCanvas && shown !== null);
  return shown;
}
