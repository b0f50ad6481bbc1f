import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { startTheme } from '../theme/startTheme';
import { GalleryPage } from './GalleryPage';

startTheme();
const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <GalleryPage />
    </StrictMode>,
  );
}
