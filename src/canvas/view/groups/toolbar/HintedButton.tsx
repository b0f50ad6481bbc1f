import { Button, type ButtonProps } from '@/kit/controls/Button';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './toolbar.module.css';

/** A button of the bar that can also say why it is disabled. */
export function HintedButton({ hint, ...button }: ButtonProps & { hint?: string }) {
  const plain = <Button variant="ghost" size="sm" {...button} />;
  if (!hint) return plain;
  return (
    <Tooltip content={hint}>
      <span className={styles.hinted}>{plain}</span>
    </Tooltip>
  );
}
