/*
 * Offers the three sources of an import in a dropdown beneath one button. The popover hook
 * supplies the props of both the button and the menu, and selecting an entry runs the callback for
 * its source. What the import then does is up to the caller.
 */
import { HardDrive, Import, LibraryBig, Workflow } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import styles from './hostImport.module.css';

interface ImportMenuProps {
  /**
   * Reaches only the button, not the entries of the menu.
   */
  disabled: boolean;
  onImportFromCanvas: () => void;
  onImportFromLibrary: () => void;
  onImportFromDevice: () => void;
}

export function ImportMenu({
  disabled,
  onImportFromCanvas,
  onImportFromLibrary,
  onImportFromDevice,
}: ImportMenuProps) {
  // Both halves must come from the same call, or the button would not control this menu.
  const { button, popover } = usePopoverButton('menu');
  return (
    <>
      <Button
        {...button}
        variant="secondary"
        size="sm"
        aria-label="导入"
        className={styles.menuButton}
        iconLeft={<Import />}
        disabled={disabled}
      >
        <span className={styles.menuLabel}>导入</span>
      </Button>
      <DropdownMenu
        {...popover}
        gap={4}
        items={[
          { key: 'canvas', label: '从画布', icon: <Workflow />, onSelect: onImportFromCanvas },
          { key: 'library', label: '从资产库', icon: <LibraryBig />, onSelect: onImportFromLibrary },
          { key: 'device', label: '从本地', icon: <HardDrive />, onSelect: onImportFromDevice },
        ]}
      />
    </>
  );
}
