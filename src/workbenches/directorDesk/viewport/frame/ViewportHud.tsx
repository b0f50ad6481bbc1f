/*
 * Prints a line of status in each corner of the viewport: the view mode, the lens, the selection
 * and the counts. The values come from the store and the shown view, and nothing here writes back.
 * The whole is hidden from screen readers.
 */
import type { CSSProperties } from 'react';
import { useDirectorStore } from '../../store/director';
import { aspectReadout, type ViewportInsets } from '../aspectFrame';
import { lookedThrough, useShownView } from '../view/shownView';
import styles from './frame.module.css';

/** The corners for notes. The one at the top right belongs to the gizmo. */
const corners = {
  viewMode: { top: 0, left: 0 },
  lens: { top: 0, right: 92 },
  selection: { bottom: 0, left: 0 },
  counts: { bottom: 0, right: 0 },
} satisfies Record<string, CSSProperties>;

export function ViewportHud({ insets }: { insets: ViewportInsets }) {
  const { fov } = useShownView();
  // Missing and blank names both end up as "CAM" in the camera view's title.
  const cameraName = useDirectorStore(desk => lookedThrough(desk)?.name.trim());
  const isDirecting = useDirectorStore(({ viewMode }) => viewMode === 'director');
  // Selecting the name instead of the object spares a render when the object merely moves. No
  // selection gives undefined and a blank name an empty string, and both show as a dash.
  const selected = useDirectorStore(({ project, selectedObjectId }) =>
    project.objects.find(({ id }) => id === selectedObjectId)?.name.trim(),
  );
  const objectCount = useDirectorStore(({ project }) => project.objects.length);
  const cameraCount = useDirectorStore(({ project }) => project.cameras.length);
  const ratio = useDirectorStore(({ viewportAspectRatio }) => viewportAspectRatio);
  const besideBars = { '--left-inset': `${insets.left}px`, '--right-inset': `${insets.right}px` };
  return (
    <div aria-hidden className={styles.hud} style={besideBars as CSSProperties}>
      <span style={corners.viewMode}>
        {isDirecting ? 'DIRECTOR VIEW' : `CAMERA VIEW · ${cameraName?.toUpperCase() || 'CAM'}`}
      </span>
      <span style={corners.lens}>FOV {Number.isFinite(fov) ? Math.round(fov) : 0}° · PERSP</span>
      <span style={corners.selection}>SEL {selected || '—'}</span>
      <span style={corners.counts}>
        OBJ {objectCount} · CAM {cameraCount} · {aspectReadout(ratio)}
      </span>
    </div>
  );
}
