import { useEffect, useRef, useState } from 'react';
import { savePoster } from '@/account/wallet/codes/savePoster';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { toast } from '@/kit/dialogs/toast';
import { Spinner } from '@/kit/status/Loading';
import { writeClipboard } from '@/kit/writeClipboard';
import { drawPoster } from './drawPoster';
import styles from './referral.module.css';
import type { QrPosterTemplate } from './referralClient';

async function copyPicture(canvas: HTMLCanvasElement): Promise<void> {
  const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'));
  if (!picture) throw new Error('导出失败');
  await writeClipboard(new ClipboardItem({ 'image/png': picture }));
}

interface InvitePosterDialogProps {
  /** What the QR code leads to. */
  link: string;
  posters: readonly QrPosterTemplate[];
  onClose(): void;
}

/** An invite link as a picture to send around. */
export function InvitePosterDialog({ onClose, ...poster }: InvitePosterDialogProps) {
  return (
    <GlobalModal open sub onClose={onClose} title="邀请二维码" width={480}>
      <Poster {...poster} />
    </GlobalModal>
  );
}

function Poster({ link, posters }: Omit<InvitePosterDialogProps, 'onClose'>) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [index, setIndex] = useState(0);
  const [isBusy, setBusy] = useState(true);
  const template = posters[index];

  useEffect(() => {
    const target = canvas.current;
    if (!target) return;
    let isLatest = true;
    setBusy(true);
    drawPoster(link, template && { ...template, index })
      .then(poster => {
        if (!isLatest) return;
        target.width = poster.width;
        target.height = poster.height;
        target.getContext('2d')?.drawImage(poster, 0, 0);
      })
      .catch(error => isLatest && toast.failure('二维码生成失败', error))
      .finally(() => isLatest && setBusy(false));
    return () => {
      isLatest = false;
    };
  }, [link, template, index]);

  const copy = () =>
    canvas.current &&
    copyPicture(canvas.current).then(
      () => toast.success('海报已复制到剪贴板'),
      error => toast.failure('复制失败', error),
    );
  return (
    <div className={styles.poster}>
      <div className={styles.picture}>
        <canvas ref={canvas} role="img" aria-label="邀请海报" data-busy={isBusy} />
        {isBusy && (
          <p role="status">
            <Spinner /> 海报生成中…
          </p>
        )}
      </div>
      {posters.length > 1 && (
        <div className="cx-wrap">
          {posters.map((poster, at) => (
            <Chip
              key={poster.url}
              selected={at === index}
              disabled={isBusy}
              onSelect={() => setIndex(at)}
            >{`样式 ${at + 1}`}</Chip>
          ))}
        </div>
      )}
      <div className="cx-wrap">
        <Button disabled={isBusy} onClick={copy}>
          复制海报图片
        </Button>
        <Button
          variant="secondary"
          disabled={isBusy}
          onClick={() => canvas.current && savePoster(canvas.current.toDataURL('image/png'), '邀请海报')}
        >
          保存图片
        </Button>
      </div>
      <small>发送海报邀请好友加入Parlo</small>
    </div>
  );
}
