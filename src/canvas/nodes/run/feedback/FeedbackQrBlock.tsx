import { useEffect, useState } from 'react';
import type { FeedbackQr } from '@/canvas/model/records';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { zLayers } from '@/kit/zLayers';
import { openWebLink, webLinkOf } from '@/platform/openLink';
import styles from './feedback.module.css';

/** A link to a picture is the code itself; any other is drawn as one. Nothing while there is none. */
function useQrPicture(link: string): string | undefined {
  const isPicture = /\.(png|jpe?g|webp|gif|bmp|svg)([?#].*)?$/i.test(link) && webLinkOf(link) !== undefined;
  const [drawn, setDrawn] = useState<{ link: string; picture: string }>();
  useEffect(() => {
    if (isPicture) return;
    let isWanted = true;
    import('qrcode')
      .then(({ toDataURL }) => toDataURL(link, { margin: 1, width: 220 }))
      .then(picture => isWanted && setDrawn({ link, picture }))
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [link, isPicture]);
  if (isPicture) return link;
  return drawn?.link === link ? drawn.picture : undefined;
}

export function FeedbackQrBlock({ qr, hint }: { qr: FeedbackQr; hint: string }) {
  const link = qr.link.trim();
  const picture = useQrPicture(link);
  return (
    <figure className={styles.qr}>
      <figcaption>
        <h3>{qr.title || '扫码联系客服'}</h3>
        <p>{hint}</p>
      </figcaption>
      {picture ? (
        <img src={picture} alt="客服二维码" />
      ) : (
        <a
          href={webLinkOf(link)}
          onClick={event => {
            event.preventDefault();
            openWebLink(link);
          }}
        >
          {link}
        </a>
      )}
    </figure>
  );
}

interface ServiceQrDialogProps {
  qr: FeedbackQr;
  onClose(): void;
  zIndex?: number;
  hint?: string;
  closeLabel?: string;
}

export function ServiceQrDialog({
  qr,
  onClose,
  zIndex = zLayers.SUB_MODAL,
  hint = '扫描下方二维码联系客服，客服会指导你排查本次失败。',
  closeLabel = '关闭',
}: ServiceQrDialogProps) {
  const footer = (
    <Button variant="secondary" onClick={onClose}>
      {closeLabel}
    </Button>
  );
  return (
    <Modal open scrimClosable width={340} zIndex={zIndex} onClose={onClose} footer={footer}>
      <FeedbackQrBlock qr={qr} hint={hint} />
    </Modal>
  );
}
