import { useState } from 'react';

export type PanelTab = 'translation' | 'chat' | 'people';

/** What stands beside the pictures. The tab is kept while nothing does. */
export interface SidePanelChoice {
  open: boolean;
  tab: PanelTab;
}

interface RoomPanelInput extends SidePanelChoice {
  available: Record<PanelTab, boolean>;
  micOn: boolean;
  dropped: boolean;
}

const TABS: PanelTab[] = ['translation', 'chat', 'people'];

/** One panel at a time, and what depends on which of them is seen. */
export function roomPanelState({ open, tab, available, micOn, dropped }: RoomPanelInput) {
  const effective = available[tab] ? tab : TABS.find((other) => available[other]);
  const shown = open && effective ? effective : null;
  const isTranslationShown = shown === 'translation';
  return {
    shown,
    isMeterActive: isTranslationShown && micOn && !dropped,
    /** Whoever reads the transcript needs no captions over the pictures. */
    isCaptionAllowed: !isTranslationShown,
  };
}

export function togglePanel({ open, tab }: SidePanelChoice, pressed: PanelTab): SidePanelChoice {
  return { open: !open || tab !== pressed, tab: pressed };
}

export function useSidePanel(isOpenAtFirst: boolean) {
  const [choice, setChoice] = useState<SidePanelChoice>({
    open: isOpenAtFirst,
    tab: 'translation',
  });
  return {
    choice,
    toggle: (pressed: PanelTab) => setChoice((before) => togglePanel(before, pressed)),
    close: () => setChoice((before) => ({ ...before, open: false })),
  };
}
