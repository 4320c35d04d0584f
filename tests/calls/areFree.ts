import { randomInt } from 'node:crypto';
import { expect } from 'vitest';
import type { TestService, TestUser } from '../../service/testing';
import { PATIENCE } from './caller';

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
