import { useState } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button, type ButtonProps } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { useKoubo, useKouboNode, wholeKoubo } from '../workbench/kouboState';
import { checkKouboExport, type KouboProduct } from './exportProduct';

/** Sends a product to the canvas. */
export function PlaceButton({ product, ...button }: ButtonProps & { product: KouboProduct }) {
  const nodeId = useKouboNode();
  const state = useKoubo(wholeKoubo);
  const [isPlacing, setPlacing] = useState(false);

  function place() {
    const { type, message } = checkKouboExport(state, product);
    toast[type](message);
    if (type !== 'success') return;
    setPlacing(true);
    const reply = () => setPlacing(false);
    sendWindowEvent('koubo-export-to-canvas', { sourceNodeId: nodeId, kind: product, reply });
  }
  return <Button {...button} loading={isPlacing} onClick={place} />;
}
