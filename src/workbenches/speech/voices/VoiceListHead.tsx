import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import styles from './voicePages.module.css';

interface VoiceListHeadProps {
  title: string;
  isLoading: boolean;
  onRefresh(): void;
  /** Between the title and the button. */
  children?: ReactNode;
}

/** Above a list of voices that a service keeps. */
export const VoiceListHead = ({ title, isLoading, onRefresh, children }: VoiceListHeadProps) => (
  <div className={styles.listHead}>
    {title}
    {children}
    <Button
      variant="ghost"
      size="sm"
      disabled={isLoading}
      iconLeft={<RefreshCw size={14} />}
      onClick={onRefresh}
    >
      {isLoading ? '刷新中...' : '刷新'}
    </Button>
  </div>
);
