import { useEffect, useState } from 'react';
import { storage } from '../../core/storage';

const KEY = 'tavio.sidebarCollapsed';

export function readSidebarCollapsed(): boolean {
  return storage.getItem(KEY) === '1';
}

/** Whether the sidebar is folded, also at the next start. */
export function useSidebarCollapsed() {
  const state = useState(readSidebarCollapsed);
  const [isCollapsed] = state;
  useEffect(() => storage.setItem(KEY, isCollapsed ? '1' : '0'), [isCollapsed]);
  return state;
}
