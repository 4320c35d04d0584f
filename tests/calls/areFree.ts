import { randomInt } from 'node:crypto';
import { expect } from 'vitest';
import type { TestService, TestUser } from '../../service/testing';
import { PATIENCE } from './caller';

/** After each test: one that failed leaves its call to none of the others. */
export async function endCalls(service: TestService, people: readonly TestUser[]): Promise<void> {
  for (const { token } of people) {
    const { calls } = (await service.request('GET', '/api/calls/history', { token })).body;
    for (const { id, status, group_id } of calls) {
      if (status !== 'ringing' && status !== 'active') continue;
      // Nobody leaves a group's call for another of their devices, but each can take it over.
      if (group_id) {
        await service.request('POST', '/api/calls/group/join', { token, body: { group_id } });
      }
      const body = { call_session_id: id, session_id: id };
      for (const path of ['end', 'group/leave', 'local-translation/end']) {
        await service.request('POST', `/api/calls/${path}`, { token, body });
      }
    }
  }
}

/** Waits until the service holds none of these people in a call, of whatever kind. */
export async function areFree(service: TestService, ...people: readonly TestUser[]): Promise<void> {
  const { id } = await service.signUp(`away_${randomInt(1e9)}`);
  for (const { token } of people) {
    const ask = async (path: string, body: object) =>
      (await service.request('POST', `/api/calls/${path}`, { token, body })).body;
    // Whoever is still in a call is refused another one.
    await expect
      .poll(async () => (await ask('initiate', { callee_id: id })).error, PATIENCE)
      .toBeUndefined();
    await ask('end-active', {});
  }
}
