/*
 * Lets the user pick a time range by preset or by two dates, and reports it through onChange. The
 * applied range belongs to the parent; only dates typed but not yet applied are held here. A
 * preset applies at once, whereas typed dates are checked on each render and wait for the button.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { HubChips } from '@/kit/controls/HubChips';
import { TextField } from '@/kit/controls/TextField';
import { formatUnixTime } from '../../wallet/dates';
import styles from './records.module.css';
import { customRange, rangeForPreset, type TimeRange } from './timeRange';

const presets = [
  { id: 'today', label: '今天' },
  { id: 'yesterday', label: '昨天' },
  { id: '24h', label: '24 小时' },
  { id: '7d', label: '7 天' },
  { id: '30d', label: '30 天' },
];

interface TimeRangePickerProps {
  value: TimeRange;
  onChange(range: TimeRange): void;
  /**
   * Limits typed dates only; presets aren't checked against it. Without it a range may be of any
   * length.
   */
  maxRangeDays?: number;
  applyLabel?: string;
}

export function TimeRangePicker({
  value,
  onChange,
  maxRangeDays,
  applyLabel = '应用',
}: TimeRangePickerProps) {
  // Empty until a date is edited. An edit stores both dates, so the pair is either wholly typed or
  // wholly taken from the applied range.
  const [typed, setTyped] = useState<{ from?: string; to?: string }>({});
  const { from = formatUnixTime(value.start, 'date'), to = formatUnixTime(value.end, 'date') } = typed;
  const { range, refusal } = customRange(from, to, maxRangeDays);
  // Drops the typed dates, so that the fields follow the applied range again. Otherwise they would
  // keep the old dates after a preset is chosen.
  function choose(chosen: TimeRange) {
    setTyped({});
    onChange(chosen);
  }
  return (
    <div className={`cx-row cx-wrap cx-second ${styles.range}`}>
      <HubChips items={presets} value={value.preset} onChange={preset => choose(rangeForPreset(preset))} />
      从
      <TextField type="date" aria-label="起始日期" value={from} onChange={from => setTyped({ from, to })} />
      至
      <TextField type="date" aria-label="结束日期" value={to} onChange={to => setTyped({ from, to })} />
      <Button variant="secondary" disabled={!range} onClick={() => range && choose(range)}>
        {applyLabel}
      </Button>
      {/* The preset of 30 days touches 31 dates, which is no mistake of the user's. */}
      {refusal && typed.from !== undefined && <p role="alert">{refusal}</p>}
    </div>
  );
}
