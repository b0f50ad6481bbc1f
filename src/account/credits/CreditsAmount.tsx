import { useState } from 'react';
import { quotaPerUnit as defaultQuotaPerUnit } from '@/common/quota';
import styles from './credits.module.css';

export interface CreditsAmountProps {
  value: number | null | undefined;
  /** How many credits are one yuan; the account site may name another number than the usual one. */
  quotaPerUnit?: number;
  unit?: string;
  /** A gain shows its plus. */
  signed?: boolean;
  interactive?: boolean;
  defaultExpanded?: boolean;
  className?: string;
  unitClassName?: string;
}

const inFull = new Intl.NumberFormat('zh-CN');
const inShort = new Intl.NumberFormat('zh-CN', { notation: 'compact', maximumFractionDigits: 1 });
const inYuan = new Intl.NumberFormat('zh-CN', {
  style: 'currency',
  currency: 'CNY',
  maximumFractionDigits: 4,
});

/** A number of credits. A large one is rounded until it is clicked, and the tooltip says what it is worth. */
export function CreditsAmount({
  value,
  quotaPerUnit = defaultQuotaPerUnit,
  unit = '额度',
  signed = false,
  interactive = true,
  defaultExpanded = false,
  className = '',
  unitClassName,
}: CreditsAmountProps) {
  const [expanded, setExpanded] = useState(defaultExpanded);
  const rule = `${inFull.format(quotaPerUnit)} 额度 = ¥1`;
  if (typeof value !== 'number' || !Number.isFinite(value)) {
    return (
      <span className={className} title={`暂无数据 · ${rule}`}>
        —
      </span>
    );
  }

  const isLarge = Math.abs(value) >= 10_000;
  const sign = signed && value > 0 ? '+' : '';
  const fullText = `${sign}${inFull.format(value)} ${unit}`;
  const title = `${fullText} · ${inYuan.format(value / quotaPerUnit)} · ${rule}`;
  const amount = (
    <>
      {isLarge && !expanded ? `≈${sign}${inShort.format(value)}` : `${sign}${inFull.format(value)}`}
      &nbsp;<span className={unitClassName}>{unit}</span>
    </>
  );
  if (!isLarge || !interactive)
    return (
      <span className={className} title={title}>
        {amount}
      </span>
    );
  return (
    <button
      type="button"
      className={`${styles.expandable} ${className}`}
      title={title}
      aria-label={`${fullText}，${expanded ? '点击收起' : '当前显示约数，点击展开'}`}
      aria-expanded={expanded}
      onClick={event => {
        event.stopPropagation();
        setExpanded(!expanded);
      }}
    >
      {amount}
    </button>
  );
}
