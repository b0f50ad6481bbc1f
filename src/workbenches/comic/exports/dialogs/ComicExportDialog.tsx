import { Check } from 'lucide-react';
import { useState } from 'react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Button } from '@/kit/controls/Button';
import { CardGrid } from '@/kit/lists/CardGrid';
import { Modal } from '@/kit/overlays/Modal';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import styles from './exportDialogs.module.css';

interface ImageOption {
  pageNo: number;
  image: string;
  /** Whether the page is to be drawn again. */
  isOutdated: boolean;
}

interface ComicExportDialogProps {
  imageOptions: readonly ImageOption[];
  onExportImages(pageNos: number[]): void;
  onExportProject(): void;
  onClose(): void;
}

function PageTile({
  option: { pageNo, image, isOutdated },
  isChosen,
  onToggle,
}: {
  option: ImageOption;
  isChosen: boolean;
  onToggle(): void;
}) {
  const shown = useSmallPicture(image);
  return (
    <label className={`cx-stack cx-near cx-second ${styles.tile}`} data-chosen={isChosen || undefined}>
      <input type="checkbox" checked={isChosen} onChange={onToggle} />
      <span className={styles.picture}>
        {shown && <GatedImage src={shown} alt="" />}
        {isChosen && <Check size={16} strokeWidth={3} aria-hidden />}
        {isOutdated && <em>待重新生成</em>}
      </span>
      第 {pageNo} 页
    </label>
  );
}

/** Asks how, and then which pages. */
export function ComicExportDialog({
  imageOptions,
  onExportImages,
  onExportProject,
  onClose,
}: ComicExportDialogProps) {
  const [isChoosing, setChoosing] = useState(false);
  const [chosen, setChosen] = useState<ReadonlySet<number>>(
    () => new Set(imageOptions.map(({ pageNo }) => pageNo)),
  );
  const count = imageOptions.length;

  function toggle(pageNo: number) {
    const next = new Set(chosen);
    if (!next.delete(pageNo)) next.add(pageNo);
    setChosen(next);
  }

  if (!isChoosing) {
    return (
      <Modal
        open
        scrimClosable
        width={520}
        title="选择导出方式"
        onClose={onClose}
        footer={
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
        }
      >
        <div className="cx-wrap">
          <Button
            disabled={count === 0}
            title={count === 0 ? '当前没有已生成的成图页' : `下一步选择要导出的页（共 ${count} 张）`}
            onClick={() => setChoosing(true)}
          >
            多图散图（{count} 张 PNG）
          </Button>
          <Button variant="secondary" onClick={onExportProject}>
            项目包 ZIP
          </Button>
        </div>
        <p className={styles.note}>
          多图散图：可勾选要导出的页，选一个文件夹后成图页直接存为「项目名_第N页.png」；项目包
          ZIP：完整项目数据 + 全部成图。
        </p>
      </Modal>
    );
  }
  return (
    <Modal
      open
      scrimClosable
      width={620}
      title="选择要导出的页"
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={() => setChoosing(false)}>
            返回
          </Button>
          <Button
            disabled={chosen.size === 0}
            title={chosen.size === 0 ? '至少勾选一页' : undefined}
            onClick={() => onExportImages([...chosen].sort((a, b) => a - b))}
          >
            导出 {chosen.size} 张 PNG
          </Button>
        </>
      }
    >
      <div className={`cx-row cx-near ${styles.head}`}>
        <span className={styles.note}>点击页卡勾选 / 取消，仅导出勾中的成图页</span>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => setChosen(new Set(imageOptions.map(({ pageNo }) => pageNo)))}
        >
          全选
        </Button>
        <Button variant="ghost" size="sm" onClick={() => setChosen(new Set())}>
          清空
        </Button>
      </div>
      <CardGrid
        className={styles.scroller}
        items={imageOptions}
        keyOf={({ pageNo }) => `${pageNo}`}
        leastWidth={96}
        gap={12}
        heightOf={width => (width * 4) / 3 + 24}
        renderCard={option => (
          <PageTile
            option={option}
            isChosen={chosen.has(option.pageNo)}
            onToggle={() => toggle(option.pageNo)}
          />
        )}
      />
    </Modal>
  );
}
