import { zLayers } from '../zLayers';
import { Spinner } from './Loading';
import './loading.css';

export interface LoadingOverlayProps {
  loading: boolean;
  message?: string;
}

/**
 * Covers the window while something must finish first. What is done at once never shows it, and what must be asked
 * meanwhile stands above it.
 */
export function LoadingOverlay({ loading, message }: LoadingOverlayProps) {
  if (!loading) return null;
  return (
    <div role="status" className="cx-loading-overlay" style={{ zIndex: zLayers.DRAWER + 20 }}>
      <Spinner size={28} />
      {message}
    </div>
  );
}
