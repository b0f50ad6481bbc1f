/*
 * Connects the long-strip scene with the list of mannequins. The list belongs to the parent, while
 * the selection lives here, and both are pushed into the scene whenever they change. In the other
 * direction the scene reports turns, selections and drags through the callbacks it got when it was
 * opened.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { ActorList } from './ActorList';
import { loadStrip } from './loadScenes';
import { type LongStripActor, newActor, stripHud } from './records';
import { useViewerScene, type ViewerProps } from './useViewerScene';
import { ViewerShell } from './ViewerShell';
import styles from './viewer.module.css';

const log = createLog('LongStripViewfinder');

interface LongStripViewfinderProps extends ViewerProps {
  actors: readonly LongStripActor[];
  onActors(actors: readonly LongStripActor[]): void;
  onYaw(yaw: number): void;
}

/** Shows a wide picture as through a camera, and lets the user place mannequins in it. */
export function LongStripViewfinder({ actors, onActors, onYaw, ...props }: LongStripViewfinderProps) {
  const { viewer, isMirrored, canEdit } = props;
  const [selectedId, setSelectedId] = useState<string>();
  // Builds a new list and keeps the other mannequins' objects as they are. An unknown id changes
  // no mannequin.
  const changeActor = (id: string, patch: Partial<LongStripActor>) =>
    onActors(actors.map(actor => (actor.id === id ? { ...actor, ...patch } : actor)));
  // The scene keeps the callback from its opening. The effect event lets that callback see the
  // present list; otherwise a drag would write back the old one and lose mannequins added since.
  const moveActor = useEffectEvent(changeActor);
  const { scene, shell } = useViewerScene('long-strip', props, {
    key: viewer.source,
    async open(element, showHud) {
      const openStrip = await loadStrip();
      return openStrip(element, {
        source: viewer.source,
        yaw: viewer.yaw,
        isMirrored,
        canEdit,
        onYawChange(yaw, fov) {
          // The yaw is in radians here: π is shown as 180.0°.
          showHud(stripHud(yaw, fov));
          onYaw(yaw);
        },
        onSelectActor: setSelectedId,
        onUpdateActor: (id, place) => moveActor(id, place),
      });
    },
    onFailure: error => log.error('初始化失败:', error),
  });
  // Depends on the scene too, so mannequins that were there before it opened are shown once it is.
  useEffect(() => scene?.setActors(actors, selectedId), [scene, actors, selectedId]);

  function add() {
    // Before the scene is open, the viewer's starting yaw is used, and the missing foot height
    // makes newActor take its default of -150.
    const actor = newActor(scene?.getYaw() ?? viewer.yaw, actors, scene?.getFootY());
    onActors([...actors, actor]);
    setSelectedId(actor.id);
    toast.success(`添加 ${actor.name}（落在视角中心）`);
  }

  return (
    <ViewerShell
      {...shell}
      overlay={
        <div className={styles.finder}>
          <span>取景器</span>
        </div>
      }
      aside={
        canEdit && (
          <ActorList
            actors={actors}
            selectedId={selectedId}
            onSelect={setSelectedId}
            onAdd={add}
            onChange={changeActor}
            onRemove={id => onActors(actors.filter(actor => actor.id !== id))}
          />
        )
      }
    />
  );
}
