import { afterEach, expect, it, vi } from 'vitest';
import { fakeService, type Reply, signInAs } from '../core/testing';
import { GroupsDB } from '../store';
import { groupsService } from './groupsService';

afterEach(() => {
  signInAs(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('asks for the members of several groups at a time', async () => {
  signInAs('ana');
  vi.spyOn(GroupsDB.getInstance(), 'searchGroups').mockResolvedValue([]);
  vi.spyOn(GroupsDB.getInstance(), 'getGroup').mockResolvedValue(null);
  const insert = vi.spyOn(GroupsDB.getInstance(), 'insertGroup').mockResolvedValue();
  const service = fakeService();
  const answers: ((reply: Reply) => void)[] = [];
  const ids = Array.from({ length: 8 }, (_empty, index) => `g${index}`);
  service.replies['GET /groups'] = { body: { groups: ids.map((id) => ({ id, name: id })) } };
  for (const id of ids) {
    service.replies[`GET /groups/${id}/members`] = () =>
      new Promise((resolve) => answers.push(resolve));
  }
  const fetched = groupsService.fetchUserGroups();
  await vi.waitFor(() => expect(answers).toHaveLength(6));
  for (const answer of answers) answer({});
  await vi.waitFor(() => expect(answers).toHaveLength(8));
  for (const answer of answers) answer({});
  await fetched;
  expect(insert).toHaveBeenCalledTimes(8);
});
