import { useEffect, useRef, useState } from 'react';
import { createLog } from '@/common/log';

const log = createLog('ScanLoginTab');

/** Dark on white in every theme: phones read nothing else as surely. */
const colors = { dark: '#1f2937', light: '#ffffff' };

async function draw(canvas: HTMLCanvasElement, text: string, size: number) {
  const { toCanvas } = await import('qrcode');
  const width = Math.round(size * window.devicePixelRatio);
  await toCanvas(canvas, text, { width, margin: 1, color: colors, errorCorrectionLevel: 'H' });
  canvas.style.width = `${size}px`;
  canvas.style.height = `${size}px`;
}

/** A text as a QR code, sharp on every display. */
export function QrCode({
  text,
  size = 200,
  label = '登录二维码',
}: {
  text: string;
  size?: number;
  label?: string;
}) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [failed, setFailed] = useState(false);
  useEffect(() => {
    if (!canvas.current || !text) return;
    setFailed(false);
    draw(canvas.current, text, size).catch(error => {
      log.error('QR render error:', error);
      setFailed(true);
    });
  }, [text, size]);
  return (
    <>
      <canvas ref={canvas} width={size} height={size} role="img" aria-label={label} />
      {failed && <p role="alert">二维码渲染失败</p>}
    </>
  );
}
