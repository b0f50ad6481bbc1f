import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import type { ConsoleMenu } from '../../records';
import { ControlChip } from '../../shell/ControlChip';
import { useConsoleMenu } from '../../store';
import styles from './menu.module.css';

interface ChoiceChipProps {
  menu?: ConsoleMenu;
  open: boolean;
  onOpenChange(open: boolean): void;
  /** The name of the setting that the menu chooses. */
  heading: string;
  title?: string;
  icon?: ReactNode;
  label: string;
  items: readonly MenuItem[];
}

const holdsChoice = (item: MenuItem): boolean => !!item.selected || !!item.children?.some(holdsChoice);

/** The button of one of the console's menus. */
export function MenuChip(props: Omit<ChoiceChipProps, 'open' | 'onOpenChange'> & { menu: ConsoleMenu }) {
  return <ChoiceChip {...props} {...useConsoleMenu(props.menu)} />;
}

export function ChoiceChip({
  menu,
  heading,
  title = heading,
  icon,
  label,
  items,
  open,
  onOpenChange,
}: ChoiceChipProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  return (
    <>
      <ControlChip
        ref={setAnchor}
        title={title}
        data-menu={menu}
        className={styles.chip}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => onOpenChange(!open)}
      >
        {icon}
        <span>{label}</span>
        <ChevronDown data-chevron aria-hidden />
      </ControlChip>
      <DropdownMenu
        open={open}
        onClose={() => onOpenChange(false)}
        anchorEl={anchor}
        placement="top"
        gap={10}
        className={styles.menu}
        aria-label={heading}
        items={[{ key: 'heading', header: true, label: heading }, ...items]}
        startKey={items.find(holdsChoice)?.key}
      />
    </>
  );
}
