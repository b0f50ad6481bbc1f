import { ImageOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { pictureNow } from '@/generation/results/pictureNow';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { libraryManager } from '@/storage/services';
import { AssetImageThumb } from '../../mentions/thumbs';
import type { CoverChoice, PickableImage } from '../records';
import { imagesOfNodes } from '../toolboxList';
import styles from './dialogs.module.css';
import { ImageReferencePicker } from './ImageReferencePicker';

const log = createLog('ToolboxEditModal');

interface CoverFieldProps {
  value: CoverChoice;
  onChange(cover: CoverChoice): void;
  /** The cover that the toolbox has now. */
  keptUrl: string | undefined;
  candidates: readonly string[];
  canvasNodes: readonly CanvasNode[] | undefined;
}

export function CoverField({ value, onChange, keptUrl, candidates, canvasNodes }: CoverFieldProps) {
  const [shown, setShown] = useState<'choices' | 'canvas' | 'library'>();
  const url = value.kind === 'url' ? value.url : value.kind === 'keep' ? keptUrl : undefined;
  const hasCover = Boolean(url) || value.kind === 'file';
  const small = { variant: 'secondary', size: 'sm' } as const;

  function choose(cover: CoverChoice) {
    onChange(cover);
    setShown(undefined);
  }

  const picker = {
    async onPick(item: PickableImage) {
      const url = await pictureNow(item.url, item.id);
      if (url) choose({ kind: 'url', url });
    },
    onClose: () => setShown('choices'),
  };

  return (
    <>
      <div className={styles.cover}>
        <span className={styles.picture} role="img" aria-label={hasCover ? '封面' : '无封面'}>
          {value.kind === 'file' ? (
            <FilePreview file={value.file} />
          ) : url ? (
            <AssetImageThumb url={url} />
          ) : (
            <ImageOff size={20} />
          )}
        </span>
        <Button {...small} onClick={() => setShown(shown ? undefined : 'choices')}>
          换一张
        </Button>
      </div>
      {shown && (
        <div className={styles.choices}>
          {candidates.length > 0 && (
            <div className={styles.row}>
              {candidates.map((candidate, index) => (
                <button
                  key={candidate}
                  type="button"
                  className={styles.picture}
                  aria-label={`组内图片 ${index + 1}`}
                  aria-pressed={candidate === url}
                  onClick={() => choose({ kind: 'url', url: candidate })}
                >
                  <AssetImageThumb url={candidate} />
                </button>
              ))}
            </div>
          )}
          <div className={styles.row}>
            {keptUrl && value.kind !== 'keep' && (
              <Button {...small} onClick={() => choose({ kind: 'keep' })}>
                保留原封面
              </Button>
            )}
            {canvasNodes && (
              <Button {...small} onClick={() => setShown('canvas')}>
                从当前画布选
              </Button>
            )}
            <Button {...small} onClick={() => setShown('library')}>
              从资产库选
            </Button>
            <FileButton {...small} accept="image/*" onChoose={file => choose({ kind: 'file', file })}>
              本地上传
            </FileButton>
            {hasCover && (
              <Button {...small} onClick={() => choose({ kind: 'none' })}>
                无封面
              </Button>
            )}
          </div>
        </div>
      )}
      {shown === 'canvas' && (
        <ImageReferencePicker
          open
          title="从当前画布选择封面"
          emptyTitle="当前画布没有图片节点"
          items={imagesOfNodes(canvasNodes ?? [])}
          {...picker}
        />
      )}
      {shown === 'library' && <LibraryPicker {...picker} />}
    </>
  );
}

function FilePreview({ file }: { file: File }) {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(file);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return <img src={url} alt="" />;
}

async function loadLibraryImages(): Promise<PickableImage[]> {
  try {
    return (await libraryManager.getNonSoraLibraryAssets()).filter(({ type }) => type === 'image');
  } catch (error) {
    log.error('读取资产库失败', error);
    return [];
  }
}

function LibraryPicker(picker: { onPick(item: PickableImage): void; onClose(): void }) {
  const [items, setItems] = useState<PickableImage[]>();
  useEffect(() => void loadLibraryImages().then(setItems), []);
  return (
    <ImageReferencePicker
      open
      title="从资产库选择封面"
      emptyTitle="资产库里还没有图片"
      emptyHint="可在画布上把图片「加入资产库」后再来选"
      loading={!items}
      items={items ?? []}
      {...picker}
    />
  );
}
