import { useViewportStore, ViewportPortal } from '@xyflow/react';
import { Layers } from 'lucide-react';
import { clamp } from '@/common/numbers';
import { zLayers } from '@/kit/zLayers';
import { Pill, PillButton } from '../Pill';
import { useSeenBox } from '../useSeenBox';
import { dismissRecollapse, type RecollapseRecord, recollapse, recollapseStore } from './recollapse';
import styles from './unfolding.module.css';

/** Beside every deck that was unfolded, the way back. */
export function RecollapseBar() {
  const records = recollapseStore(state => state.records);
  if (records.length === 0) return null;
  return (
    <ViewportPortal>
      {records.map(record => (
        <RecollapsePill key={record.key} record={record} />
      ))}
    </ViewportPortal>
  );
}

function RecollapsePill({ record: { key, nodeIds } }: { record: RecollapseRecord }) {
  const anchor = useSeenBox(nodeIds[0] ?? '');
  // The button stays readable when the user zooms out to see all that was unfolded.
  const scale = useViewportStore(({ transform }) => clamp(1 / transform[2], 1, 3));
  if (!anchor) return null;
  return (
    <div
      className={styles.recollapse}
      style={{ left: anchor.x - 40, top: anchor.y + anchor.height / 2, scale, zIndex: zLayers.NODE_UI }}
    >
      <Pill>
        <PillButton title="按原来的分组再收回折叠堆" onClick={() => recollapse(key)}>
          <Layers />
          收起
        </PillButton>
        <PillButton title="不再收回，图留在画布上" onClick={() => dismissRecollapse(key)}>
          取消
        </PillButton>
      </Pill>
    </div>
  );
}
