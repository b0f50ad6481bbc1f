/*
 * Lays out the 3D canvas with its overlays, and works out how much room the side bars and the
 * toolbar leave for the picture. That room comes from the collapsed state, the window's width and
 * the toolbar's measured height. The view camera, the visible frame and the capture all receive
 * the same values, so that a stored picture matches what the frame showed.
 */
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { useElementSize } from '@/kit/useElementSize';
import { ViewportToolbar } from '../panels/ViewportToolbar';
import { provideLookedAt } from '../store/bindings';
import { useDirectorStore } from '../store/director';
import { viewportInsets } from './aspectFrame';
import { ViewportCapture } from './capture/ViewportCapture';
import { ViewportAspectFrame } from './frame/ViewportAspectFrame';
import { ViewportHud } from './frame/ViewportHud';
import { OrientationGizmo } from './gizmo/OrientationGizmo';
import { RightPresses } from './menu/RightPresses';
import { ViewportContextMenu } from './menu/ViewportContextMenu';
import { SceneLabels } from './objects/SceneLabels';
import { ViewportCanvas } from './ViewportCanvas';
import { resetFreeView } from './view/freeView';
import { getViewportCameraSnapshot } from './view/shownView';
import { ViewCamera } from './view/ViewCamera';
import styles from './viewport.module.css';

const smallestToolbar = 44;
/**
 * Added to the toolbar's height, of which at least 44 is counted: a toolbar measured at 30
 * reserves 80 + 44 = 124 pixels, one of 60 reserves 140.
 */
const besideToolbar = 80;

/** The width below which the inspector is hidden: the same as in panels/shell.module.css. */
const narrowWindow = matchMedia('(width <= 920px)');

/**
 * Stays outside the component to keep its identity: React subscribes anew whenever it gets a
 * different subscribe function.
 */
function onNarrowWindow(listener: () => void) {
  narrowWindow.addEventListener('change', listener);
  return () => narrowWindow.removeEventListener('change', listener);
}

/** The viewport: the scene in 3D, with the tools over it. */
export function DirectorViewport() {
  const isNarrow = useSyncExternalStore(onNarrowWindow, () => narrowWindow.matches);
  // The selector may build no object of its own. viewportInsets returns one of three constants, so
  // the result stays identical until the side bars or the window change.
  const insets = useDirectorStore(desk => viewportInsets(desk.viewportPanelsCollapsed, isNarrow));
  const [toolbar, toolbarSize] = useElementSize();
  // The names are HTML outside the canvas, so SceneLabels, which is mounted inside it, gets this
  // element by reference.
  const labels = useRef<HTMLDivElement>(null);
  const bottomReserve = besideToolbar + Math.max(toolbarSize.height, smallestToolbar);
  const space = { bottomReserve, insets };
  useEffect(resetFreeView, []);
  // Hands over a function instead of a point, so that the target is read at the moment of asking.
  useEffect(() => provideLookedAt(() => getViewportCameraSnapshot().target), []);
  return (
    <div className={styles.viewport} onContextMenu={event => event.preventDefault()}>
      <ViewportCanvas>
        <ViewCamera {...space} />
        <RightPresses />
        <SceneLabels container={labels} />
        <ViewportCapture {...space} />
      </ViewportCanvas>
      <div ref={labels} className={styles.labels} />
      <ViewportAspectFrame {...space} />
      <ViewportHud insets={insets} />
      <OrientationGizmo rightOffset={insets.right + 20} />
      <div ref={toolbar} className={styles.toolbar}>
        <ViewportToolbar />
      </div>
      <ViewportContextMenu />
    </div>
  );
}
