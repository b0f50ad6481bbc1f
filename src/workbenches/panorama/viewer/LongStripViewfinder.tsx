import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { ActorList } from './ActorList';
import { loadStrip } from './loadScenes';
import { type LongStripActor, newActor, type PanoramaViewerState, stripHud } from './records';
import { useCaptures } from './useCaptures';
import { useScene } from './useScene';
import { ViewerShell } from './ViewerShell';
import styles from './viewer.module.css';

const log = createLog('LongStripViewfinder');

interface LongStripViewfinderProps {
  viewer: PanoramaViewerState;
  isMirrored: boolean;
  canEdit: boolean;
  actors: readonly LongStripActor[];
  onActors(actors: readonly LongStripActor[]): void;
  onMirror(isMirrored: boolean): void;
  onYaw(yaw: number): void;
}

/** Looks along a wide picture as through a camera, and sets mannequins into it. */
export function LongStripViewfinder(props: LongStripViewfinderProps) {
  const { viewer, isMirrored, canEdit, actors, onActors, onMirror } = props;
  const stage = useRef<HTMLDivElement>(null);
  const hud = useRef<HTMLOutputElement>(null);
  const [selectedId, setSelectedId] = useState<string>();
  const update = useEffectEvent((id: string, patch: Partial<LongStripActor>) =>
    onActors(actors.map(actor => (actor.id === id ? { ...actor, ...patch } : actor))),
  );
  const { controller, error } = useScene(
    stage,
    viewer.source,
    async element => {
      const openStrip = await loadStrip();
      return openStrip(element, {
        source: viewer.source,
        yaw: viewer.yaw,
        isMirrored,
        onYawChange(yaw) {
          if (hud.current) hud.current.textContent = stripHud(yaw);
          props.onYaw(yaw);
        },
        onSelectActor: setSelectedId,
        onUpdateActor: (id, place) => update(id, place),
      });
    },
    { log, message: '初始化失败:' },
  );
  useEffect(() => controller?.setActors(actors, selectedId), [controller, actors, selectedId]);
  const captures = useCaptures(viewer.nodeId, 'long-strip', controller);

  function add() {
    const actor = newActor(controller?.getYaw() ?? viewer.yaw, actors.length);
    onActors([...actors, actor]);
    setSelectedId(actor.id);
    toast.success(`添加 ${actor.name}（落在视角中心 · 写回 longStripActors）`);
  }

  return (
    <ViewerShell
      {...{ stage, hud, error, isMirrored }}
      canCapture={canEdit}
      isReady={Boolean(controller)}
      busy={captures.busy}
      frame={captures.frame}
      onFrame={captures.setFrame}
      onCapture={() => void captures.takeCurrent()}
      onCaptureFour={() => void captures.takeFour()}
      onReset={() => controller?.resetView()}
      onMirror={() => {
        controller?.setMirrored(!isMirrored);
        onMirror(!isMirrored);
      }}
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
            onChange={(id, patch) =>
              onActors(actors.map(actor => (actor.id === id ? { ...actor, ...patch } : actor)))
            }
            onRemove={id => onActors(actors.filter(actor => actor.id !== id))}
          />
        )
      }
    />
  );
}
