import { create } from 'zustand';

export const groupCallStore = create(() => ({ resetGroupCall() {} }));
