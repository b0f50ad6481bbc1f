import { RotateCcw } from 'lucide-react';
import type { CSSProperties, PointerEvent } from 'react';
import { classNames } from '@/kit/classNames';
import { IconButton } from '@/kit/controls/IconButton';
import { usePointerDrag } from '@/kit/pointerDrag';
import panel from '../panel/panel.module.css';
import type { useToolDraft } from '../panel/useToolDraft';
import styles from './angle.module.css';
import { clampAngle, type MultiAngleParams } from './multiAngle';

interface AngleStageProps {
  draft: ReturnType<typeof useToolDraft<MultiAngleParams>>;
  image: string | undefined;
}

const degreesPerPixel = 0.6;
const blankFaces = ['back', 'left', 'right', 'top', 'bottom'] as const;

/** Shows the picture on the front of a cube. The user turns it to the angle that the camera should have. */
export function AngleStage({ draft, image }: AngleStageProps) {
  const drag = usePointerDrag();
  const { rotation, tilt, zoom, wideAngle } = draft.params;
  function turn(event: PointerEvent) {
    if (event.button !== 0) return;
    const { clientX, clientY } = event;
    drag.start(event, {
      onMove: ({ clientX: x, clientY: y }) =>
        draft.setParams({
          rotation: clampAngle('rotation', rotation + degreesPerPixel * (x - clientX)),
          tilt: clampAngle('tilt', tilt + degreesPerPixel * (y - clientY)),
        }),
    });
  }
  const shadow = 0.4 + 0.6 * Math.abs(Math.cos((rotation * Math.PI) / 180));
  const cube = `rotateX(${-tilt}deg) rotateY(${rotation}deg) scale3d(${[1, 1, 1].map(() => 1 + zoom / 200)})`;
  return (
    <div
      data-stage="multiAngle"
      className={classNames(panel.stage, styles.stage)}
      style={{ '--depth': wideAngle ? '480px' : '860px' } as CSSProperties}
      onPointerDown={turn}
    >
      <i className={styles.shadow} style={{ scale: `${shadow.toFixed(3)} 1` }} />
      <div className={styles.cube} style={{ transform: cube }}>
        <div className={styles.front}>{image && <img src={image} alt="" draggable={false} />}</div>
        {blankFaces.map(face => (
          <div key={face} className={styles[face]} />
        ))}
      </div>
      <div className={panel.stageTools}>
        <span className={styles.hint}>拖动转动机位</span>
        <IconButton
          label="重置"
          title="重置机位"
          size="sm"
          onPointerDown={event => event.stopPropagation()}
          onClick={() => draft.reset()}
        >
          <RotateCcw size={13} />
        </IconButton>
      </div>
    </div>
  );
}
