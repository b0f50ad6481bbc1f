import { useState } from 'react';
import { type CurrencyDisplay, formatCount, formatQuota } from '../../wallet/currency';
import styles from './widgets.module.css';

/** Quota as money; a click shows the exact quota instead. */
export function QuotaFigure({
  quota,
  display,
  signed,
}: {
  quota: number | null;
  display: CurrencyDisplay;
  signed?: true;
}) {
  const [isExact, setExact] = useState(false);
  if (quota === null) return '—';
  const exact = `${formatCount(quota)} 额度`;
  return (
    <button type="button" className={styles.figure} title={exact} onClick={() => setExact(!isExact)}>
      {signed && quota > 0 && '+'}
      {isExact ? exact : formatQuota(quota, display)}
    </button>
  );
}
