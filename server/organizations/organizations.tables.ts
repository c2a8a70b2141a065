import { defineTables } from '../tables'

const uuid = `lower(printf('%s-%s-4%.3s-8%.3s-%s', hex(randomblob(4)), hex(randomblob(2)), hex(randomblob(2)), hex(randomblob(2)), hex(randomblob(6))))`
const organization = '(SELECT MAX(id) FROM organizations)'
const everybody = '(SELECT MAX(id) FROM groups)'
const times = 'NEW.updated_at, NEW.updated_at'

export default defineTables(
  'organizations',
  [
    // The members of an organization are the people in its group of all users.
    `CREATE TABLE organizations (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, name TEXT NOT NULL, description TEXT,
      iconClassNames TEXT, iconColor TEXT, iconBackgroundColor TEXT, imageId INTEGER, coverImageId INTEGER,
      showAsOrganization INTEGER NOT NULL DEFAULT 0, settings TEXT NOT NULL DEFAULT '{}',
      canUsersDeleteThemselves INTEGER NOT NULL DEFAULT 1, canUsersChangeTheirEmails INTEGER NOT NULL DEFAULT 1,
      canUsersChangeTheirNames INTEGER NOT NULL DEFAULT 1, canUsersChangeTheirUsernames INTEGER NOT NULL DEFAULT 1,
      canUsersLoginWithPassword INTEGER NOT NULL DEFAULT 1, allowManualProvisioning INTEGER NOT NULL DEFAULT 1,
      created_at TEXT NOT NULL, updated_at TEXT NOT NULL) STRICT;
    CREATE TABLE groups (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, organizationId INTEGER NOT NULL REFERENCES organizations,
      name TEXT NOT NULL, description TEXT, isAllUsers INTEGER NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
    CREATE INDEX groupsOfOrganization ON groups (organizationId);
    CREATE TABLE groupUsers (
      groupId INTEGER NOT NULL REFERENCES groups, userId INTEGER NOT NULL REFERENCES users, PRIMARY KEY (groupId, userId)) STRICT, WITHOUT ROWID;
    CREATE INDEX groupsOfUser ON groupUsers (userId);
    CREATE TABLE subgroups (
      groupId INTEGER NOT NULL REFERENCES groups, subgroupId INTEGER NOT NULL REFERENCES groups, PRIMARY KEY (groupId, subgroupId)) STRICT, WITHOUT ROWID;
    CREATE INDEX groupsOfSubgroup ON subgroups (subgroupId);
    CREATE TABLE accountClaims (
      id INTEGER PRIMARY KEY AUTOINCREMENT, userId INTEGER NOT NULL REFERENCES users, organizationId INTEGER NOT NULL REFERENCES organizations,
      UNIQUE (userId, organizationId)) STRICT;
    ALTER TABLE users ADD COLUMN organizationId INTEGER REFERENCES organizations`,

    // Nobody is ever without an organization, in whatever way they came: they are given one of their own.
    `CREATE TRIGGER ownOrganization AFTER UPDATE OF organizationId ON users WHEN NEW.organizationId IS NULL BEGIN
      INSERT INTO organizations (uuid, name, created_at, updated_at) VALUES (${uuid}, NEW.fullname, ${times});
      INSERT INTO groups (uuid, organizationId, name, isAllUsers, created_at, updated_at) VALUES (${uuid}, ${organization}, 'All users', 1, ${times});
      INSERT INTO groupUsers VALUES (${everybody}, NEW.id);
      INSERT INTO accesses (uuid, resourceType, resourceId, userId, groupId, roleId, created_at, updated_at) VALUES
        (${uuid}, 'Organization', ${organization}, NEW.id, NULL, 'organizationOwner', ${times}),
        (${uuid}, 'Organization', ${organization}, NULL, ${everybody}, 'readOnlyOrganizationUser', ${times});
      UPDATE users SET organizationId = ${organization} WHERE id = NEW.id;
    END;
    CREATE TRIGGER organizationOfNewcomer AFTER INSERT ON users WHEN NEW.organizationId IS NULL BEGIN
      UPDATE users SET organizationId = NULL WHERE id = NEW.id;
    END;
    UPDATE users SET organizationId = NULL;
    WITH RECURSIVE belonging (id, organizationId) AS (
      SELECT workspaces.id, users.organizationId FROM workspaces JOIN users ON users.id = created_by WHERE parentWorkspaceId IS NULL
      UNION SELECT workspaces.id, belonging.organizationId FROM workspaces JOIN belonging ON parentWorkspaceId = belonging.id)
    UPDATE workspaces SET organizationId = (SELECT organizationId FROM belonging WHERE belonging.id = workspaces.id)`,
  ],
  { after: ['users', 'lists', 'accesses'] },
)
