import { create } from 'zustand';
import type { GroupMemberRow, GroupRow } from '../../bridge';
import { logger } from '../core/log';
import { currentAccountId } from '../core/session';
import { GroupsDB, watchAccount } from '../store';
import { withGroup, withGroupCall, withoutGroup, withoutMember } from './groupChanges';
import { listenToGroups } from './groupEvents';
import { type GroupChanges, groupsService } from './groupsService';

export interface NewGroup {
  name: string;
  description?: string | null;
  avatar_url?: string | null;
  memberIds: string[];
}

/** A group call in progress, as far as its events tell. */
export interface ActiveGroupCall {
  is_active: true;
  call_session_id: string;
  room_name?: undefined;
  active_participants: [];
  active_participants_count: number;
}

export interface GroupsState {
  /** Last changed first. */
  groups: GroupRow[];
  /** The one on the details screen; none when the person doesn't belong to it. */
  currentGroup: GroupRow | null;
  /** Of the group whose members were asked for last. */
  currentGroupMembers: GroupMemberRow[];
  isLoading: boolean;
  error: string | null;
  /** By the id of the group. */
  activeGroupCalls: ReadonlyMap<string, ActiveGroupCall>;
  isServiceReady: boolean;

  /** Once for each account; who comes later shares it. Never rejects. */
  init(): Promise<void>;
  olvidarLaInicializacion(): void;
  /** One set for all who ask: the first who calls the answer removes it. */
  setupSocketListeners(): () => void;

  /** These three never reject. With `sync` the service is asked first. */
  loadGroups(sync?: boolean): Promise<void>;
  loadGroupMembers(groupId: string): Promise<void>;
  selectGroup(groupId: string): Promise<void>;

  /** These reject, so that the screen can stay where it is. */
  createGroup(group: NewGroup): Promise<GroupRow>;
  updateGroup(groupId: string, changes: GroupChanges): Promise<void>;
  addMember(groupId: string, userId: string): Promise<void>;
  removeMember(groupId: string, userId: string): Promise<void>;
  leaveGroup(groupId: string): Promise<void>;
  deleteGroup(groupId: string): Promise<void>;

  getGroupCallStatus(groupId: string): ActiveGroupCall | undefined;
  clearGroupCallState(groupId: string): void;
}

let initialisation: Promise<void> | undefined;
let removeListeners: (() => void) | undefined;
/** Whose answer counts, when people are quicker than the answers. */
let latestMembersOf: string | undefined;
let latestSelection: string | undefined;

/** The account's groups. */
export const GroupsStore = create<GroupsState>()((set, get) => ({
  groups: [],
  currentGroup: null,
  currentGroupMembers: [],
  isLoading: false,
  error: null,
  activeGroupCalls: new Map(),
  isServiceReady: false,

  init() {
    if (initialisation) {
      logger.messaging.log('👥 [GroupsStore] Init ya en progreso, reutilizando promesa...');
    } else if (currentAccountId()) initialisation = start();
    return initialisation ?? Promise.resolve();
  },

  olvidarLaInicializacion() {
    initialisation = undefined;
    set({ isServiceReady: false });
  },

  setupSocketListeners() {
    if (removeListeners) {
      logger.messaging.log(
        '👥 [GroupsStore] Listeners ya registrados, retornando cleanup existente',
      );
      return removeListeners;
    }
    const ownId = currentAccountId();
    if (!ownId) return () => {};
    logger.messaging.log('👥 [GroupsStore] Registrando listeners de grupos...');
    const remove = listenToGroups(ownId, GroupsStore);
    removeListeners = () => {
      remove();
      removeListeners = undefined;
    };
    return removeListeners;
  },

  async loadGroups(sync = false) {
    if (!currentAccountId()) return;
    const isSameAccount = watchAccount();
    set({ isLoading: true });
    try {
      if (sync) await fetchGroups();
      const groups = await groupsService.getUserGroupsFromDB();
      if (isSameAccount()) set({ groups, isLoading: false, error: null });
    } catch (error) {
      report('cargando grupos', error);
      if (isSameAccount()) set({ error: 'Error al cargar grupos', isLoading: false });
    }
  },

  async loadGroupMembers(groupId) {
    latestMembersOf = groupId;
    const isSameAccount = watchAccount();
    const isLatest = () => isSameAccount() && latestMembersOf === groupId;
    try {
      const members = await groupsService.getGroupMembersFromDB(groupId);
      if (!isLatest()) {
        logger.messaging.log('👥 [GroupsStore] Respuesta vieja descartada:', groupId);
        return;
      }
      set({ currentGroupMembers: members });
      // Nobody waits for the profiles: the service may take long to tell those of new members.
      const ids = members.map((member) => member.user_id);
      void GroupsDB.getInstance().cacheGroupMembersBatch(groupId, ids);
    } catch (error) {
      report('cargando miembros', error);
      if (isLatest()) set({ error: 'Error al cargar miembros' });
    }
  },

  async selectGroup(groupId) {
    latestSelection = groupId;
    const isSameAccount = watchAccount();
    const isLatest = () => isSameAccount() && latestSelection === groupId;
    try {
      const group = await GroupsDB.getInstance().getGroup(groupId);
      await get().loadGroupMembers(groupId);
      const isMember = await groupsService.isMember(groupId);
      if (!isLatest()) {
        logger.messaging.log('👥 [GroupsStore] Selección vieja descartada:', groupId);
        return;
      }
      if (!isMember) logger.messaging.warn('⚠️ [GroupsStore] Usuario NO es miembro del grupo');
      set({ currentGroup: isMember ? group : null });
    } catch (error) {
      report('seleccionando grupo', error);
      if (isLatest()) set({ error: 'Error al seleccionar grupo' });
    }
  },

  async createGroup({ memberIds, ...group }) {
    if (!currentAccountId()) throw new Error('User not authenticated');
    const isSameAccount = watchAccount();
    set({ isLoading: true });
    const failure = { error: 'Error al crear grupo', isLoading: false };
    return attempt('creando grupo', failure, async () => {
      const created = await groupsService.createGroup({ ...group, member_ids: memberIds });
      if (isSameAccount()) {
        // It is stored already, so a reload may have found it.
        const others = get().groups.filter(({ id }) => id !== created.id);
        set({ groups: [created, ...others], isLoading: false });
      }
      return created;
    });
  },

  async updateGroup(groupId, changes) {
    set({ isLoading: true });
    const failure = { error: 'Error al actualizar grupo', isLoading: false };
    await attempt('actualizando grupo', failure, async () => {
      set({
        ...withGroup(get(), await groupsService.updateGroup(groupId, changes)),
        isLoading: false,
      });
    });
  },

  async addMember(groupId, userId) {
    await attempt('agregando miembro', { error: 'Error al agregar miembro' }, async () => {
      await groupsService.addMember(groupId, userId);
      await get().loadGroupMembers(groupId);
    });
  },

  async removeMember(groupId, userId) {
    await attempt('eliminando miembro', { error: 'Error al eliminar miembro' }, async () => {
      await groupsService.removeMember(groupId, userId);
      set(withoutMember(get(), userId));
    });
  },

  async leaveGroup(groupId) {
    if (!currentAccountId()) return;
    await attempt('abandonando grupo', { error: 'Error al abandonar grupo' }, () =>
      groupsService.leaveGroup(groupId),
    );
  },

  async deleteGroup(groupId) {
    await attempt('eliminando grupo', { error: 'Error al eliminar grupo' }, async () => {
      await groupsService.deleteGroup(groupId);
      set(withoutGroup(get(), groupId));
    });
  },

  getGroupCallStatus: (groupId) => get().activeGroupCalls.get(groupId),

  clearGroupCallState(groupId) {
    logger.call.log('🧹 [GroupsStore] Limpiando estado de llamada activa para grupo:', groupId);
    set(withGroupCall(get(), groupId, undefined));
  },
}));

const { getState: get, setState: set } = GroupsStore;

async function start(): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    await groupsService.init();
    if (!isSameAccount()) return;
    set({ isServiceReady: true });
    await get().loadGroups();
    await get().loadGroups(true);
  } catch (error) {
    logger.messaging.error('❌ [GroupsStore] Error inicializando servicio:', error);
  }
}

/** What this computer has must do when the service can't be asked. */
async function fetchGroups(): Promise<void> {
  try {
    await groupsService.fetchUserGroups();
  } catch (error) {
    logger.messaging.warn('⚠️ [GroupsStore] Error sincronizando desde backend:', error);
  }
}

/** Also tells whoever looks at the store of a failure. */
async function attempt<Value>(
  doing: string,
  failure: Partial<GroupsState>,
  work: () => Promise<Value>,
): Promise<Value> {
  const isSameAccount = watchAccount();
  try {
    return await work();
  } catch (error) {
    report(doing, error);
    if (isSameAccount()) set(failure);
    throw error;
  }
}

function report(doing: string, error: unknown): void {
  logger.messaging.error(`❌ [GroupsStore] Error ${doing}:`, error);
}
