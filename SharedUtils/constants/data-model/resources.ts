/** What records are for: the kinds of workspaces and lists, and the parts that fields and categories play in them. */
import type { ValueOf } from './value-of'

/** Kinds of records, as the platform writes them. */
export const resourceTypes = {
  LIST: 'List',
  WORKSPACE: 'Workspace',
  LIST_ELEMENT: 'ListElement',
  CATEGORY: 'Category',
  BACKGROUND: 'Background',
  USER_VIEW: 'UserView',
  WORKSPACE_VIEW: 'WorkspaceView',
} as const
export type ResourceType = ValueOf<typeof resourceTypes>

export const workspaceResourceTypes = {
  /** Holds views across lists. */
  VIEW_CONTAINER: 'viewContainer',
  AGENCY: 'agency',
  /** A document that several people write at once. */
  DOCUMENT: 'document',
  NOTEBOOK: 'notebook',
  GROUP_CHAT: 'groupChat',
  PRIVATE_CHAT: 'privateChat',
  FOLDER: 'folder',
} as const
export type WorkspaceResourceType = ValueOf<typeof workspaceResourceTypes>

export const listResourceTypes = {
  TASK_LIST: 'taskList',
  PROJECT: 'project',
  APPLICATIONS: 'applications',
  CANDIDATES: 'candidates',
  JOBS: 'jobs',
  CLIENTS: 'clients',
  CONTACTS: 'contacts',
  NOTES_LIST: 'notesList',
  DATABASE: 'database',
} as const
export type ListResourceType = ValueOf<typeof listResourceTypes>

/** The part that a field plays in the lists that the apps create. Statistics and dashboards find fields by it. */
export const elementResourceRoles = {
  TITLE: 'title',
  STAGE: 'stage',
  NOTES: 'notes',
  DUE_DATE: 'dueDate',
  ASSIGNMENTS: 'assignments',
  FILES: 'files',
  TAGS: 'tags',
  WORKLOAD: 'workload',
  SUBTASKS: 'subtasks',
  DEPENDENCIES: 'dependencies',
  SUBPAGES: 'subpages',
  MENTIONS: 'mentions',
  MENTIONS_MIRROR: 'mentionsMirror',
  ATTACHED_TASKS: 'attachedTasks',
  ATTACHED_TASKS_MIRROR: 'attachedTasksMirror',
  DIARY_DATE: 'diaryDate',
  CONTENT_VERIFIED_AT: 'contentVerifiedAt',
  APPLICATION_STAGES: 'applicationStages',
  APPLICATION_CANDIDATES: 'applicationCandidates',
  APPLICATION_JOBS: 'applicationJobs',
  APPLICATION_ASSIGNMENTS: 'applicationAssignments',
  APPLICATION_REASONS_FOR_REJECTION: 'applicationReasonsForRejection',
  APPLICATION_SOURCE: 'applicationSource',
  CANDIDATE_RESUME: 'candidateResume',
  CANDIDATE_SKILLS: 'candidateSkills',
  CANDIDATE_DESIRED_SALARY: 'candidateDesiredSalary',
  CANDIDATE_LANGUAGES: 'candidateLanguages',
  CANDIDATE_PERIOD_OF_NOTICE: 'candidatePeriodOfNotice',
  CANDIDATE_PROFILE_LINK: 'candidateProfileLink',
  CANDIDATE_APPLICATIONS: 'candidateApplications',
  CANDIDATE_PREFERRED_LOCATION: 'candidatePreferredLocation',
  CLIENT_ADDRESS: 'clientAddress',
  CLIENT_CONTACTS: 'clientContacts',
  CLIENT_JOBS: 'clientJobs',
  CONTACT_PHONE: 'contactPhone',
  CONTACT_EMAIL: 'contactEmail',
  CONTACT_CLIENTS: 'contactClients',
  CONTACT_JOBS: 'contactJobs',
  JOB_STAGES: 'jobStages',
  JOB_DESCRIPTION: 'jobDescription',
  JOB_SALARY_RANGE: 'jobSalaryRange',
  JOB_NOTES: 'jobNotes',
  JOB_REQUIRED_EXPERIENCE: 'jobRequiredExperience',
  JOB_LANGUAGES: 'jobLanguages',
  JOB_LOCATION: 'jobLocation',
  JOB_ASSIGNMENTS: 'jobAssignments',
  JOB_CLIENTS: 'jobClients',
  JOB_CONTACTS: 'jobContacts',
  JOB_APPLICATIONS: 'jobApplications',
} as const
export type ElementResourceRole = ValueOf<typeof elementResourceRoles>

/** The categories between which a task moves. */
export const categoryResourceRoles = { TODO: 'todo', DONE: 'done' } as const
export type CategoryResourceRole = ValueOf<typeof categoryResourceRoles>
