import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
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
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [isOpen, setOpen] = useState(false);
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
      <Button
        ref={setAnchor}
        variant="secondary"
        size="sm"
        aria-label="语种 / 口音"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        iconRight={<ChevronDown />}
        onClick={() => setOpen(!isOpen)}
      >
        {language} / {accent}
      </Button>
      <DropdownMenu
        open={isOpen}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        items={items}
        aria-label="语种 / 口音"
      />
    </>
  );
}
