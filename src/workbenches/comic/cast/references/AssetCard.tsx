import { History, ImageOff, ImagePlus, Pencil, Sparkles, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { Spinner } from '@/kit/status/Loading';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { Versions } from '../../pages/dialogs/Versions';
import { comicParts, useComicOrderNote, useComicRun } from '../../project/runs';
import type { ComicAsset } from '../../records';
import { sheetQueue } from '../sheetBatch';
import { useSheetErrors } from '../sheets/drawSheet';
import { isSheetOutdated } from '../sheets/sheetSource';
import { VoiceField } from '../voices/VoiceField';
import { deleteAsset, orderSheet, removeReference, restoreSheet } from './actions';
import styles from './references.module.css';

interface CardProps {
  asset: ComicAsset;
  onChoose(anchor: Element, assetId: string): void;
  onEdit(assetId: string): void;
  onLook(assetId: string): void;
}

function Sheet({ asset, isBusy, onLook }: Pick<CardProps, 'asset' | 'onLook'> & { isBusy: boolean }) {
  const shown = useSmallPicture(asset.image);
  return (
    <span className={styles.thumb}>
      {asset.image && (
        <button type="button" aria-label={`放大「${asset.name}」`} onClick={() => onLook(asset.id)}>
          {shown && <GatedImage src={shown} alt={asset.name} />}
        </button>
      )}
      {isBusy || (asset.image && !shown) ? <Spinner size={18} /> : !asset.image && '还没有设定图'}
    </span>
  );
}

/** One character, place or thing: how it looks, and for a character how it sounds. */
export function AssetCard({ asset, onChoose, onEdit, onLook }: CardProps) {
  const { nodeId } = useComicWorkbench();
  const { id, type, name, description, image, history = [] } = asset;
  const [isLookingBack, setLookingBack] = useState(false);
  const isDrawing = useComicRun(nodeId, comicParts.sheet(id)) !== undefined;
  const isQueued = useStore(sheetQueue(nodeId).state, ({ queued }) => queued.includes(id));
  const error = useSheetErrors(errors => errors[id]);
  const isBusy = isDrawing || isQueued;
  const isOutdated = useComic(comic => isSheetOutdated(asset, comic));
  const note = useComicOrderNote(nodeId, comicParts.sheet(id));
  const tools = [
    { label: '更换参考图', Icon: ImagePlus, run: (anchor: Element) => onChoose(anchor, id) },
    { label: '编辑', Icon: Pencil, run: () => onEdit(id) },
    ...(image
      ? [{ label: '删除参考图', Icon: ImageOff, run: () => void removeReference(nodeId, asset, 'image') }]
      : []),
    ...(history.length > 0
      ? [{ label: `历史 ·${history.length}`, Icon: History, run: () => setLookingBack(true) }]
      : []),
    { label: '删除', Icon: Trash2, run: () => void deleteAsset(nodeId, asset) },
  ];
  return (
    <article className={styles.card} aria-label={name}>
      <Sheet asset={asset} isBusy={isBusy} onLook={onLook} />
      <div className={styles.facts}>
        <strong title={name}>{name}</strong>
        {isOutdated && (
          <small className={styles.outdated} title="画风或设定改过，这张设定图是改之前画的">
            设定图待更新
          </small>
        )}
        <p className={styles.description} title={description}>
          {note ?? (description || '还没有设定描述')}
        </p>
      </div>
      <div className={styles.actions}>
        <Button
          generates
          variant="secondary"
          size="sm"
          iconLeft={<Sparkles />}
          disabled={isBusy}
          onClick={() => orderSheet(nodeId, id)}
        >
          {isDrawing ? '生成中…' : isQueued ? '排队中' : image ? '重新生成' : '生成设定图'}
        </Button>
        {tools.map(({ label, Icon, run }) => (
          <Tooltip key={label} content={label}>
            <IconButton size="sm" label={label} onClick={({ currentTarget }) => run(currentTarget)}>
              <Icon />
            </IconButton>
          </Tooltip>
        ))}
      </div>
      {type === 'character' && (
        <div className={styles.voice}>
          <span>音色</span>
          <VoiceField speaker={name} />
        </div>
      )}
      {isLookingBack && (
        <Versions
          of={`「${name}」的设定图`}
          versions={history}
          held={isBusy ? '设定图正在生成' : undefined}
          onRestore={version => restoreSheet(nodeId, asset, version)}
          onClose={() => setLookingBack(false)}
        />
      )}
      {error && !isBusy && (
        <p role="alert" className={styles.error}>
          <span>{error}</span>
          <IconButton size="sm" label="知道了" onClick={() => useSheetErrors.setState({ [id]: undefined })}>
            <X />
          </IconButton>
        </p>
      )}
    </article>
  );
}
