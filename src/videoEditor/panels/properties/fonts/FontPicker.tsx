import { ChevronDown, Type } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/kit/classNames';
import { Popover } from '@/kit/overlays/Popover';
import { FontBrowser } from './FontBrowser';
import { cssFontFamily, type FontCatalogue, fontDisplayName, loadFontCatalogue } from './fontCatalogue';
import styles from './fontPicker.module.css';

interface FontPickerProps {
  /** The family in use. */
  defaultValue?: string;
  onValueChange(family: string): void;
  className?: string;
}

export function FontPicker({ defaultValue: family, onValueChange, className }: FontPickerProps) {
  const [trigger, setTrigger] = useState<HTMLButtonElement | null>(null);
  const [catalogue, setCatalogue] = useState<FontCatalogue>();
  const [open, setOpen] = useState(false);
  // Every opening starts without a search, even while the last one is still fading out.
  const [openings, setOpenings] = useState(0);

  async function show() {
    if (!catalogue) setCatalogue(await loadFontCatalogue());
    setOpenings(openings + 1);
    setOpen(true);
  }
  function choose(chosen: string) {
    onValueChange(chosen);
    setOpen(false);
  }
  return (
    <>
      <button
        ref={setTrigger}
        type="button"
        aria-label="字体"
        aria-haspopup="dialog"
        aria-expanded={open}
        className={classNames(styles.trigger, className)}
        onClick={() => (open ? setOpen(false) : show())}
      >
        <Type aria-hidden />
        <span className="cx-grow cx-cut" style={{ fontFamily: family && cssFontFamily(family) }}>
          {family ? fontDisplayName(family) : '选择字体'}
        </span>
        <ChevronDown aria-hidden />
      </button>
      <Popover open={open} onClose={() => setOpen(false)} anchorEl={trigger} placement="left">
        {catalogue && (
          <FontBrowser key={openings} catalogue={catalogue} selected={family} onChoose={choose} />
        )}
      </Popover>
    </>
  );
}
