import { ChevronDown } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import type { SeedVoice } from '../seedVoices';
import type { VoiceStyle } from './document';

const usualAccent = '默认';

interface VoiceStylePickerProps {
  voice: SeedVoice | undefined;
  value: VoiceStyle;
  onChange(style: VoiceStyle): void;
}

/** Which of its languages a voice speaks, and with which accent. */
export function VoiceStylePicker({ voice, value, onChange }: VoiceStylePickerProps) {
  const { button, popover } = usePopoverButton('menu');
  if (!voice?.languages.length) return null;
  const { language = voice.languages[0], accent = usualAccent } = value;

  const items = voice.languages.map((name): MenuItem => {
    // Accents are those of Chinese.
    const accents = [usualAccent, ...(name === '中文' ? voice.accents : [])];
    return {
      key: name,
      label: name,
      children: accents.map(one => ({
        key: one,
        label: one,
        selected: name === language && one === accent,
        onSelect: () => onChange({ language: name, ...(one !== usualAccent && { accent: one }) }),
      })),
    };
  });
  return (
    <>
      <Button {...button} variant="secondary" size="sm" aria-label="语种 / 口音" iconRight={<ChevronDown />}>
        {language} / {accent}
      </Button>
      <DropdownMenu {...popover} items={items} aria-label="语种 / 口音" />
    </>
  );
}
