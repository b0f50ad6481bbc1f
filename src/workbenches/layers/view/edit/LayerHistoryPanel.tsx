import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import {
  type Layer,
  originalPrompt,
  type RepaintKind,
  type RepaintVersion,
  replacedPrompt,
} from '../../stack/records';
import { restoreRepaintVersion } from '../actions/pictures';
import type { LayerHolder } from '../holder';
import styles from './layerTools.module.css';
import { useDismiss } from './useDismiss';

const kindNames: Record<RepaintKind, string> = { repaint: '重绘', retext: '改文字', recolor: '换颜色' };

const timeOf = (at: number) =>
  new Date(at).toLocaleTimeString('zh-CN', { hour: '2-digit', minute: '2-digit' });

/** The versions of a layer, for the user to pick one. */
export function LayerHistoryPanel({ holder, layer }: { holder: LayerHolder; layer: Layer }) {
  const panel = useDismiss();
  return (
    <div ref={panel} className={styles.panel}>
      <div role="listbox" aria-label="重绘历史" className={styles.versions}>
        {layer.repaintHistory?.map((version, index) => (
          <LayerHistoryItem
            key={`${version.createdAt} ${version.image}`}
            version={version}
            isCurrent={version.image === layer.image}
            onPick={() => void restoreRepaintVersion(holder, layer.id, index)}
          />
        ))}
      </div>
    </div>
  );
}

interface LayerHistoryItemProps {
  version: RepaintVersion;
  isCurrent: boolean;
  onPick(): void;
}

function LayerHistoryItem({ version, isCurrent, onPick }: LayerHistoryItemProps) {
  const { image, prompt, kind, createdAt } = version;
  const full = useDisplayMediaUrl(image);
  const small = useSmallPicture(image) ?? full;
  const isGiven = prompt === originalPrompt || prompt === replacedPrompt;
  const label = isGiven ? prompt : `${kindNames[kind]}：${prompt}`;
  return (
    <button type="button" role="option" aria-selected={isCurrent} title={label} onClick={onPick}>
      <span className={styles.thumb}>{small && <img alt="" src={small} draggable={false} />}</span>
      <span className="cx-grow cx-cut">{label}</span>
      <time className="cx-fine">{isCurrent ? '当前' : timeOf(createdAt)}</time>
    </button>
  );
}
