/*
 * Draws the overlays of one plane over the preview. The instances are first filtered and sorted by
 * instancesOfPlane. Those mounted on the scene or the viewport then get a box of their own, while
 * HUD ones are gathered by corner and stacked there. All of them render from the same viewport
 * measures.
 */
import { usePreviewViewport } from '../viewport/usePreviewViewport';
import { groupHudInstances, instancesOfPlane, resolveOverlayMountStyle } from './overlayLayout';
import styles from './overlays.module.css';
import type { OverlayPlane, PreviewOverlayInstance } from './records';

const baseStyleOf = ({ pointerEvents = 'none', zIndex }: PreviewOverlayInstance) => ({
  pointerEvents,
  zIndex,
});

interface PreviewOverlayLayerProps {
  instances: readonly PreviewOverlayInstance[];
  plane: OverlayPlane;
}

export function PreviewOverlayLayer({ instances, plane }: PreviewOverlayLayerProps) {
  const scene = usePreviewViewport();
  const shown = instancesOfPlane(instances, plane);
  // An empty plane leaves no element behind. This return has to stay below the hook, which must
  // run on every render.
  if (shown.length === 0) return null;
  return (
    <div className={styles.plane}>
      {shown.map(
        instance =>
          instance.mount.kind !== 'hud' && (
            <div
              key={instance.id}
              style={resolveOverlayMountStyle(instance.mount, baseStyleOf(instance), scene)}
            >
              {instance.render(scene)}
            </div>
          ),
      )}
      {groupHudInstances(shown).map(({ anchor, stacked }) => (
        <div key={anchor} className={styles.corner} data-anchor={anchor}>
          {stacked.map(instance => (
            <div key={instance.id} style={baseStyleOf(instance)}>
              {instance.render(scene)}
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}
