export type { Engine, EngineNeeds } from './engine';
export { createEngine } from './engine';
export { findEngine } from './findEngine';
