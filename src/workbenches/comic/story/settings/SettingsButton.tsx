import { Settings } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { SettingsDialog } from './SettingsDialog';

export function SettingsButton() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button variant="ghost" size="sm" iconLeft={<Settings />} onClick={() => setOpen(true)}>
        设置
      </Button>
      {isOpen && <SettingsDialog onClose={() => setOpen(false)} />}
    </>
  );
}
