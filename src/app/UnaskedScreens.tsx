/*
 * Puts the update, phone binding and announcement screens side by side, and opens a picture from
 * an announcement in a viewer that is mounted beside them.
 */
import { AnnouncementPopup } from '@/account/announcements/AnnouncementPopup';
import { PhoneBindingGate } from '@/account/security/PhoneBindingGate';
import { usePictureViewer } from './account/usePictureViewer';
import { UpdateScreens } from './update/UpdateScreens';

export function UnaskedScreens() {
  const { showPicture, viewer } = usePictureViewer();
  return (
    <>
      <UpdateScreens />
      <PhoneBindingGate />
      <AnnouncementPopup onImage={showPicture} />
      {viewer}
    </>
  );
}
