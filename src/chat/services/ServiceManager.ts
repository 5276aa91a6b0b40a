type ServiceClass<Service> = new () => Service;

const services = new Map<ServiceClass<unknown>, unknown>();

/** Keeps one instance of each class of service, made when it is first asked for. */
export const ServiceManager = {
  get<Service>(Class: ServiceClass<Service>): Service {
    if (!services.has(Class)) services.set(Class, new Class());
    return services.get(Class) as Service;
  },

  /** Puts an instance in place. The first one stays, and is returned. */
  register<Service>(Class: ServiceClass<Service>, service: Service): Service {
    if (!services.has(Class)) services.set(Class, service);
    return services.get(Class) as Service;
  },

  has: (Class: ServiceClass<unknown>) => services.has(Class),
  remove: (Class: ServiceClass<unknown>) => services.delete(Class),
};
