import { Plus, Sparkles, Users } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useReferenceImageSourcePicker } from '@/library/picking/useReferenceImageSourcePicker';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import { PicturesPrice } from '../../pages/drawing/PicturesPrice';
import type { ComicAsset } from '../../records';
import { shelvesOf } from '../assetTypes';
import { drawSheets, openSheetsOf, sheetQueue } from '../sheetBatch';
import { VoiceField } from '../voices/VoiceField';
import { AssetCard } from './AssetCard';
import { AssetDialog } from './AssetDialog';
import { confirmReferenceChange, type ReferenceTarget, setReference, uploadReference } from './actions';
import styles from './references.module.css';

function Preview({ asset: { name, image }, onClose }: { asset: ComicAsset; onClose(): void }) {
  const shown = useDisplayMediaUrl(image);
  return (
    <Modal open scrimClosable width={960} title={name} onClose={onClose}>
      {shown && <img className={styles.preview} src={shown} alt={name} />}
    </Modal>
  );
}

/** Draws the sheets that are missing or outdated, of those whom and what the pages name. */
function OpenSheets() {
  const { nodeId } = useComicWorkbench();
  const { inFlight, queued } = useStore(sheetQueue(nodeId).state);
  const waiting = inFlight.length + queued.length;
  const comic = useComic(whole => whole);
  const sheets = useMemo(() => openSheetsOf(comic.pages, comic), [comic]);
  if (waiting > 0) return <p className="cx-second">设定图绘制中，还有 {waiting} 张…</p>;
  if (sheets.length === 0) return null;
  return (
    <div className="cx-row cx-wrap cx-second">
      <Button
        variant="secondary"
        size="sm"
        iconLeft={<Sparkles />}
        title="还没有画过，或画风、设定改过的设定图"
        onClick={() => isCanvasReadonly() || void drawSheets(nodeId, sheets)}
      >
        绘制设定图（{sheets.length} 张）
      </Button>
      <PicturesPrice count={sheets.length} aspectRatio="16:9" />
    </div>
  );
}

/** 角色设定: the characters, places and things that come back on the pages, with their looks and voices. */
export function CastPanel() {
  const { nodeId } = useComicWorkbench();
  const assets = useComic(comic => comic.assets);
  /** `new`, or the id of the asset that is edited. */
  const [edited, setEdited] = useState<string>();
  const [looked, setLooked] = useState<string>();

  const { openMenu, overlays } = useReferenceImageSourcePicker<ReferenceTarget>({
    getCanvasNodes: () => openDocument.nodes.filter(({ id }) => id !== nodeId),
    onToast: comicToast,
    onLocal: target =>
      confirmReferenceChange(nodeId, target, () =>
        chooseFiles('image/*', ([file]) => void uploadReference(nodeId, target, file)),
      ),
    confirm: (action, target) => confirmReferenceChange(nodeId, target, action),
    onPicked: (target, pick) => setReference(nodeId, target, pick),
  });

  const shelves = shelvesOf(assets);
  const editedAsset = assets.find(({ id }) => id === edited);
  const lookedAsset = assets.find(({ id }) => id === looked);
  return (
    <div className={`cx-stack cx-apart ${styles.panel}`}>
      <header className="cx-ends">
        <h3>角色设定</h3>
        <Button variant="ghost" size="sm" iconLeft={<Plus />} onClick={() => setEdited('new')}>
          添加
        </Button>
      </header>
      <OpenSheets />
      <div className={styles.voice}>
        <span>旁白音色</span>
        <VoiceField />
      </div>
      {shelves.length === 0 && (
        <EmptyState size="sm" icon={<Users />} title="暂无资产（生成方案后自动填充）" />
      )}
      {shelves.map(({ label, own }) => (
        <section key={label} aria-label={label} className="cx-stack">
          <h4>
            {label} <small>{own.length}</small>
          </h4>
          {own.map(asset => (
            <AssetCard
              key={asset.id}
              asset={asset}
              onChoose={(anchor, assetId) => openMenu(anchor, { assetId, field: 'image' })}
              onEdit={setEdited}
              onLook={setLooked}
            />
          ))}
        </section>
      ))}
      {(edited === 'new' || editedAsset) && (
        <AssetDialog
          key={edited}
          asset={editedAsset}
          openStyleMenu={anchor =>
            editedAsset && openMenu(anchor, { assetId: editedAsset.id, field: 'styleImage' })
          }
          onClose={() => setEdited(undefined)}
        />
      )}
      {lookedAsset && <Preview asset={lookedAsset} onClose={() => setLooked(undefined)} />}
      {overlays}
    </div>
  );
}
