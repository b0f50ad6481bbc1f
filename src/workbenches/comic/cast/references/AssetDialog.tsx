import { Palette, X } from 'lucide-react';
import { useId, useState } from 'react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { currentProject } from '@/projects/open/openProject';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { useComicWorkbench } from '../../editor/comicState';
import { sheetRatios } from '../../pages/drawing/referenceSheet';
import { comicParts, useComicRun } from '../../project/runs';
import type { ComicAsset } from '../../records';
import { assetTypes } from '../assetTypes';
import { addAsset, removeReference, saveAsset } from './actions';
import { type AssetDraft, assetDraftOf } from './assetEdits';
import styles from './references.module.css';
import { analyzeStyleImage } from './styleAnalysis';

type OpenMenu = (anchor: Element) => void;

/** A picture whose look the comic follows, and what a model sees in it. */
function StyleReference({ asset, openMenu }: { asset: ComicAsset; openMenu: OpenMenu }) {
  const { nodeId } = useComicWorkbench();
  const { id, styleImage, styleDescription } = asset;
  const shown = useSmallPicture(styleImage);
  const isAnalyzing = useComicRun(nodeId, comicParts.style(id)) !== undefined;
  return (
    <div className={styles.style}>
      {styleImage && <span className={styles.thumb}>{shown && <img src={shown} alt="画风参考图" />}</span>}
      <div>
        <span className={styles.actions}>
          <Button variant="secondary" size="sm" onClick={({ currentTarget }) => openMenu(currentTarget)}>
            {styleImage ? '更换画风图' : '选择画风图'}
          </Button>
          {styleImage && (
            <>
              <Button
                variant="secondary"
                size="sm"
                iconLeft={<Palette />}
                loading={isAnalyzing}
                onClick={() =>
                  isCanvasReadonly() ||
                  analyzeStyleImage({ projectId: currentProject()?.id ?? '', nodeId }, asset)
                }
              >
                {isAnalyzing ? '分析中…' : '分析画风'}
              </Button>
              <IconButton
                size="sm"
                label="删除画风参考图"
                onClick={() => void removeReference(nodeId, asset, 'styleImage')}
              >
                <X />
              </IconButton>
            </>
          )}
        </span>
        <p className={styles.seen}>{styleDescription || '分析得到的文字会写进各页的提示词'}</p>
      </div>
    </div>
  );
}

/** Edits what the user says about an asset; without an asset, makes a new one. */
export function AssetDialog({
  asset,
  openStyleMenu,
  onClose,
}: {
  asset?: ComicAsset;
  openStyleMenu: OpenMenu;
  onClose(): void;
}) {
  const { nodeId } = useComicWorkbench();
  const [draft, setDraft] = useState(() => assetDraftOf(asset));
  const change = (fields: Partial<AssetDraft>) => setDraft(now => ({ ...now, ...fields }));
  const id = useId();

  async function save(draws = true) {
    if (asset ? await saveAsset(nodeId, asset.id, draft) : addAsset(nodeId, draft, draws)) onClose();
  }

  return (
    <Modal
      open
      width={520}
      title={asset ? `编辑「${asset.name}」` : '添加素材'}
      initialFocus="input"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            取消
          </Button>
          {!asset && (
            <Button variant="secondary" disabled={!draft.name.trim()} onClick={() => void save(false)}>
              只添加，自己选图
            </Button>
          )}
          <Button disabled={!draft.name.trim()} onClick={() => void save()}>
            {asset ? '保存' : '添加并生成设定图'}
          </Button>
        </>
      }
    >
      <div className={styles.fields}>
        {!asset && (
          <SegmentedControl
            aria-label="素材类型"
            value={draft.type}
            options={assetTypes}
            onChange={type => change({ type })}
          />
        )}
        <label htmlFor={`${id}-name`}>名称</label>
        <TextField id={`${id}-name`} maxLength={40} value={draft.name} onChange={name => change({ name })} />
        {asset && draft.name !== asset.name && (
          <p className={styles.seen}>对白和旁白里的简称、昵称不会一起改，请在分镜中修改</p>
        )}
        <label htmlFor={`${id}-description`}>设定描述</label>
        <TextArea
          id={`${id}-description`}
          rows={4}
          placeholder="外貌、服装、颜色等每一页都要一致的特征"
          value={draft.description}
          onChange={description => change({ description })}
        />
        <label htmlFor={`${id}-ratio`}>设定图比例</label>
        <Select
          id={`${id}-ratio`}
          aria-label="设定图比例"
          value={draft.aspectRatio}
          options={sheetRatios}
          onChange={aspectRatio => change({ aspectRatio })}
        />
        {asset && (
          <>
            <span>画风参考图</span>
            <StyleReference asset={asset} openMenu={openStyleMenu} />
          </>
        )}
      </div>
    </Modal>
  );
}
