import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useState } from 'react';
import type { RunEvaluation } from '@/generation/checks/validateRunInputs';
import { ShutterButton } from '@/kit/controls/ShutterButton';
import styles from './runCluster.module.css';

interface RunStackPriceProps {
  price?: ReactNode;
  /** Names the price: with another key, the price opens by itself. */
  priceKey?: string;
  /** The prompt's input. */
  inputRef?: RefObject<HTMLElement | null>;
  children?: ReactNode;
}

/** Opens by itself when the price may matter: as the user begins to write, and when it changes. */
function RunStackPrice({ price, priceKey, inputRef, children }: RunStackPriceProps) {
  const [isExpanded, setExpanded] = useState(false);
  const [seenKey, setSeenKey] = useState(priceKey);
  if (priceKey !== seenKey) {
    setSeenKey(priceKey);
    if (priceKey !== undefined && seenKey !== undefined) setExpanded(true);
  }
  useEffect(() => {
    const expandInPrompt = () => {
      if (inputRef?.current?.parentElement?.contains(document.activeElement)) setExpanded(true);
    };
    expandInPrompt();
    document.addEventListener('focusin', expandInPrompt);
    return () => document.removeEventListener('focusin', expandInPrompt);
  }, [inputRef]);

  return (
    <div className={styles.stack} onMouseDownCapture={event => event.preventDefault()}>
      <button
        type="button"
        className={styles.toggle}
        aria-label={isExpanded ? '收起价格与模式' : '显示价格与模式'}
        title={isExpanded ? '收起' : '显示价格与模式'}
        onClick={() => setExpanded(!isExpanded)}
      >
        {isExpanded ? <ChevronRight size={13} /> : <ChevronLeft size={13} />}
      </button>
      <div className={styles.column} inert={!isExpanded}>
        {price}
        {children}
      </div>
    </div>
  );
}

export interface RunClusterProps extends Pick<RunStackPriceProps, 'priceKey' | 'inputRef'> {
  count: number;
  onRun(): void;
  loading?: boolean;
  /** The task's short name. */
  modeLabel?: string;
  runStatus?: RunEvaluation['status'];
  buttonLabel?: string;
  showCountSelector?: boolean;
  priceSlot?: ReactNode;
}

const looks = { ready: undefined, warning: 'warn', blocked: 'blocked' } as const;

/** The run button, behind what the run will cost. It is never disabled: a press tells what is missing. */
export function RunCluster({
  count,
  onRun,
  loading = false,
  modeLabel,
  runStatus = 'ready',
  buttonLabel = '运行',
  showCountSelector = true,
  priceSlot,
  ...stack
}: RunClusterProps) {
  const hint = modeLabel && (
    <span className={styles.hint} data-status={runStatus}>
      {showCountSelector ? `${modeLabel} · ×${count}` : modeLabel}
    </span>
  );
  return (
    <div className={styles.cluster} aria-busy={loading}>
      {(priceSlot || hint) && (
        <RunStackPrice price={priceSlot} {...stack}>
          {hint}
        </RunStackPrice>
      )}
      <ShutterButton
        title={`${buttonLabel}（Enter）· ×N 在高级区『数量』调整`}
        statusClassName={loading ? undefined : looks[runStatus]}
        fired={loading}
        onFire={onRun}
      />
    </div>
  );
}
