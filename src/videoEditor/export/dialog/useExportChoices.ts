import { useState } from 'react';
import type { ExportFormat, ExportQuality } from '../../model/exports';
import { type ExportDestinations, readExportDestinations, rememberExportDestinations } from '../destinations';

export type FormatChoice = ExportFormat | 'jianying';

export type ExportChoices = ReturnType<typeof useExportChoices>;

/** Only the destinations are remembered for the next opening. */
export function useExportChoices() {
  const [format, setFormat] = useState<ExportFormat>('mp4');
  const [isJianying, setJianying] = useState(false);
  const [quality, setQuality] = useState<ExportQuality>('high');
  const [includeAudio, setIncludeAudio] = useState(true);
  const [destinations, setDestinations] = useState(readExportDestinations);
  return {
    format,
    isJianying,
    quality,
    includeAudio,
    destinations,
    setQuality,
    setIncludeAudio,
    chooseFormat(choice: FormatChoice) {
      setJianying(choice === 'jianying');
      if (choice !== 'jianying') setFormat(choice);
    },
    changeDestinations(change: Partial<ExportDestinations>) {
      const next = { ...destinations, ...change };
      setDestinations(next);
      rememberExportDestinations(next);
    },
  };
}
