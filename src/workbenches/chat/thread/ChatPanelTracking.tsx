import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';

/** While it shows, the chat counts as open. */
export function ChatPanelTracking() {
  usePanelTracking('assistant.chat');
  return null;
}
