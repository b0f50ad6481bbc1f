import { type CSSProperties, type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react';
import { clamp } from '@/common/numbers';
import { coversCanvas } from '@/kit/covers/covers';
import { useCoveredRight } from '@/kit/covers/useCoveredRight';
import { useElementSize } from '@/kit/useElementSize';
import { zLayers } from '@/kit/zLayers';
import { ReferenceDragContext } from '../references/drag/ReferenceDragContext';
import { CollapsedConsoleHandle, ConsoleLockBadge, DockResizeHandle } from './handles';
import { isDockedLeft, railWidth, useConsoleLayout } from './layout';
import { BackupPoolPanel } from './mediaStrip/BackupPoolPanel';
import { MediaStrip } from './mediaStrip/MediaStrip';
import { computeMiniMapDodge } from './miniMapDodge';
import styles from './shell.module.css';
import { isConsoleCollapsed, setConsoleGivesWay, useConsoleVisibility } from './visibility';

function onWindowResize(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** The floating bar's distance from the rails. */
const margin = 12;
const controlsRoom = 24;
/** The control row with the task under its price. */
const wordyWidth = 910;

const coverByBar = coversCanvas('console', setConsoleGivesWay);

const shake = { translate: ['0', '-6px', '5px', '-3px', '2px', '0'] };

/** Shakes the element whenever the lock refuses a change. */
function useShake() {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(
    () =>
      useConsoleVisibility.subscribe((now, before) => {
        if (now.shakes !== before.shakes) ref.current?.animate(shake, 450);
      }),
    [],
  );
  return ref;
}

interface ConsoleShellProps {
  /** The lip-sync panel needs less room than a prompt with its parameters. */
  narrow: boolean;
  children: ReactNode;
}

/** The console's frame: a bar that floats at the bottom, or a column at the left. Collapsed, its content stays mounted. */
export function ConsoleShell({ narrow, children }: ConsoleShellProps) {
  const layout = useConsoleLayout();
  const collapsed = useConsoleVisibility(isConsoleCollapsed);
  const stripShown = !useConsoleVisibility(state => state.stripHidden) || !collapsed;
  const givesWay = useConsoleVisibility(state => state.givesWay);
  const viewportWidth = useSyncExternalStore(onWindowResize, () => window.innerWidth);
  const [measure, { width: barWidth }] = useElementSize();
  const root = useShake();

  const dockedLeft = isDockedLeft(layout);
  // The floating bar stays centred on what a drawer leaves.
  const focusOffsetPx = useCoveredRight() / 2;
  const visualWidth = barWidth * layout.bottomBarScale;
  const room = viewportWidth - 2 * (focusOffsetPx + railWidth + margin);
  // A little to the right, as far as there is room: the canvas's controls stand at the left.
  const aside = clamp((room - visualWidth) / 2, 0, controlsRoom);
  const dodge = computeMiniMapDodge({
    miniMapRect: layout.miniMapRect,
    viewportWidth,
    focusOffsetPx,
    railWidth,
    aside,
    barVisualWidth: visualWidth,
    collapsed,
  });
  const geometry = {
    zIndex: zLayers.CHROME,
    '--dock-width': `${layout.dockWidthPx}px`,
    '--bar-scale': layout.bottomBarScale,
    '--bar-shift': `${dodge - focusOffsetPx + aside}px`,
    '--bar-width': `${barWidth}px`,
    '--limit': `${Math.max(320, room / layout.bottomBarScale)}px`,
  } as CSSProperties;

  return (
    <div
      ref={root}
      className={dockedLeft ? styles.docked : styles.floating}
      style={geometry}
      data-control-history-root="true"
      data-collapsed={collapsed || undefined}
      data-cramped={(!dockedLeft && room < wordyWidth * layout.bottomBarScale) || undefined}
    >
      <ReferenceDragContext>
        <div ref={measure} className={styles.frame} data-narrow={narrow || undefined}>
          <div className={styles.shelf} inert={!stripShown}>
            {dockedLeft && !collapsed && <BackupPoolPanel ref={coversCanvas('strip')} />}
            <MediaStrip />
          </div>
          <section
            ref={coverByBar}
            className={styles.bar}
            aria-label="中控台"
            inert={collapsed}
            data-bottombar-bar="true"
            data-bottombar-docked={layout.barDock}
            data-bottombar-collapsed={collapsed || undefined}
          >
            <header>
              {dockedLeft && <h2>中控台</h2>}
              <ConsoleLockBadge dockedLeft={dockedLeft} />
            </header>
            {children}
            {dockedLeft && <DockResizeHandle />}
          </section>
        </div>
      </ReferenceDragContext>
      <div ref={coversCanvas('rail')} className={styles.handle} inert={!(collapsed || givesWay)}>
        <CollapsedConsoleHandle />
      </div>
    </div>
  );
}
